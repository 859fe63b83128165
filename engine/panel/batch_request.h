// A batch: what the panel asks of the processor's batch interpreter. Named texts fill the interpreter's
// store, and one of them is the step to begin with.
#pragma once

#include "engine/panel/page_table.h"
#include "engine/panel/variable_handle.h"

#include <vector>

namespace vorlan
{
// Steps that belong to no single page.
namespace batch_step
{
inline constexpr std::string_view readProgram = "READPROGRAM", delayedChunk = "DELAYEDCHUNK",
                                  dynamicReload = "DYNAMICRELOAD", end = "END";
} // namespace batch_step

namespace batch_key
{
inline constexpr std::string_view answer = "ACTION", nextStep = "NEXTSTEP", loaded = "LOADED",
                                  loading = "LOADING", newProgram = "NEWPROGRAM", midiChannel = "MIDICHANNEL";
} // namespace batch_key

struct BatchAction
{
    std::string_view name;
    CoreString value;
    VariableAddress address = {}; // with an index, the core routes the value to the slots of that setup item
};

struct BatchRequest
{
    std::vector<BatchAction> actions;
    std::string_view step;
    std::string_view answer = page_word::program; // the word that leads on from the batch page
};

// A load whose step needs no program number: only the two status texts are sent.
BatchRequest reloadRequest (std::string_view step, std::string_view answer = page_word::program);

BatchRequest loadRequest (std::int32_t number, std::string_view step = batch_step::readProgram,
                          std::string_view answer = page_word::program, VariableAddress address = {});

void sendAction (CoreHandle& handle, const BatchAction& action);

// Empties the store and fills it. The batch runs once the panel has come to a batch page.
void sendBatch (CoreHandle& handle, const BatchRequest& request);
} // namespace vorlan
