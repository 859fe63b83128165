// Every class that program_components.h only names.
#pragma once

#include "engine/stages/blending/blender.h"
#include "engine/stages/clipping/clipper.h"
#include "engine/stages/clipping/external_modulator.h"
#include "engine/stages/delay/delayer.h"
#include "engine/stages/followers/evf_modulator.h"
#include "engine/stages/gainpad/gain_pad_holder.h"
#include "engine/stages/modulators/dnm_modulator.h"
#include "engine/stages/modulators/env_modulator.h"
#include "engine/stages/modulators/fun_modulator.h"
#include "engine/stages/modulators/host_parameter.h"
#include "engine/stages/modulators/lfo_modulator.h"
#include "engine/stages/modulators/prm_modulator.h"
#include "engine/stages/vectors/con_modulator.h"
#include "engine/stages/vectors/raw_fun_modulator.h"
#include "engine/stages/vectors/time_stretch_stage.h"
