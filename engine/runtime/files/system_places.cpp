// Where the system says that the engine's files are.
#include "engine/runtime/files/system_places.h"

#include "engine/runtime/text/runtime_texts.h"
#include "platform/module_location.h"
#include "platform/user_environment.h"

namespace vorlan
{
CoreString moduleNameAndFolder (CoreString& folder)
{
    folder = platform::moduleFolder();
    return platform::moduleName();
}

CoreString readMachineRegistryText (std::string_view keyPath, std::string_view valueName)
{
    return platform::machineRegistryText (keyPath, valueName).value_or (std::string (texts::none));
}
} // namespace vorlan
