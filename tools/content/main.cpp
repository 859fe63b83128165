// Writes the preamp's kernels anew. The build's target `preamp-kernels` runs it on the folder in content/.
#include "tools/content/preamp_kernels.h"

#include "platform/files.h"

#include <cstdio>

int main (int argc, char** argv)
{
    if (argc != 2)
    {
        std::fputs ("Usage: write-preamp-kernels <folder>\n", stderr);
        return 1;
    }

    for (const auto& file : vorlan::makePreampKernels())
    {
        const auto path = std::string (argv[1]) + "/" + file.name;
        if (! platform::replaceFile (path, file.bytes))
        {
            std::fprintf (stderr, "Could not write %s\n", path.c_str());
            return 1;
        }
    }
    return 0;
}
