// The file of parameter values that goes with a recording, and the marks that tie a project to it.
#include "engine/instance/recorder/parameter_snapshot.h"

#include "engine/documents/keyword_document.h"
#include "engine/documents/keywords/keywords.h"
#include "engine/runtime/log/engine_log.h"
#include "engine/runtime/text/text_editing.h"

namespace vorlan
{
namespace
{
constexpr auto kIdMark = element (0), kVersionMark = element (1);
}

ParameterSnapshot::ParameterSnapshot (EngineVariables& coreToUse, Parameters given,
                                      const CoreString& instanceId)
    : core (coreToUse), parameters (std::move (given)), ownId (instanceId), id (instanceId)
{
}

void ParameterSnapshot::write (std::string_view path)
{
    const CoreLock::Hold held (lock);
    exchangeMarks();

    CoreXml_ document;
    const auto add = [&] (std::string_view key, CoreNode::Owned value) {
        document.setAtPath ({ keyword::program, key }, std::move (value), false);
    };

    for (int position = 0; position < parameters.count; ++position)
        add (CoreString::concat (keyword::mix, intToText (position + 1)),
             CoreNode::fromDouble (parameters.value (position)));
    add (keyword::item, CoreNode::fromText (id));
    add (keyword::syncVersion, CoreNode::fromText (syncVersion));

    if (! document.saveFile (path, true, false, false))
        engineLogError ({ "The capture's parameters could not be saved as ", path }, 1);
}

void ParameterSnapshot::exchangeMarks()
{
    if (const auto projectId = core.getbs (TextId::meta, kIdMark); projectId.isEmpty())
        core.setbs (TextId::meta, id, kIdMark);
    else
        id = projectId;

    const auto projectVersion = core.getbs (TextId::meta, kVersionMark);
    const bool raises = ! projectVersion.isEmpty() && id != ownId && ! versionRaised;
    if (raises)
    {
        syncVersion = std::to_string (std::int64_t (projectVersion.toInt()) + 1);
        versionRaised = true;
    }

    if (raises || projectVersion.isEmpty())
        core.setbs (TextId::meta, syncVersion, kVersionMark);
}
} // namespace vorlan
