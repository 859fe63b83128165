// A program that has something for every kind of variable to read.
#pragma once

#include "tests/engine/processor/processor_fixture.h"

namespace test
{
// The boot selects it. Its kernel has 1,000 samples, and its PRM "Drive" shows MIX1 from 0 to 10.
inline int addRichProgram (ProcessorRig& rig)
{
    return rig.addKernelProgram ("Rich", std::vector (1000, 0.0005), true, R"(
        <CATEGORY>Reverbs</CATEGORY><VENDOR>Us</VENDOR><DESCRIPTION>Much</DESCRIPTION>
        <MIX1>0</MIX1><MIX2>0.5</MIX2><SMOOTH>1</SMOOTH>
        <AUX><AUX1>MIX1</AUX1></AUX>
        <LFO1><MINRATE>1</MINRATE><MAXRATE>5</MAXRATE><SOURCE>MIX1</SOURCE></LFO1>
        <FUN1><A>MIX1</A><B>0.25</B></FUN1>
        <EVF1><EXP>2</EXP><MINATTACK>1000</MINATTACK><MAXATTACK>2000</MAXATTACK></EVF1>
        <DNM1><INPUTSOURCE>EVF1</INPUTSOURCE><RATIOCURVE>2</RATIOCURVE></DNM1>
        <ENV1><CONTROL><ACTIVSOURCE>MIX2</ACTIVSOURCE></CONTROL></ENV1>
        <DISPLAY><PRM2>
            <A>MIX1</A><B>0</B><FUN>a+b</FUN><LABEL>Drive</LABEL><PRELABEL>1</PRELABEL><UNIT>x</UNIT>
            <PREUNIT>+</PREUNIT><POSTUNIT>!</POSTUNIT><MINVALUE>0</MINVALUE><MAXVALUE>10</MAXVALUE>
        </PRM2></DISPLAY>)");
}
} // namespace test
