// The steps that show and work the panel, and those that read and write the engine's variables.
#include "tools/engine/panel_steps.h"

#include "engine/runtime/text/text_editing.h"
#include "platform/number_text.h"

#include <charconv>
#include <ostream>

namespace vorlan::console
{
namespace
{
template <typename Number = std::int32_t>
Number numberIn (const std::string& word)
{
    Number number {};
    const auto* end = word.data() + word.size();
    if (const auto read = std::from_chars (word.data(), end, number);
        read.ec != std::errc() || read.ptr != end)
        throw CoreAnsx ("\"" + word + "\" is not a number that fits here");
    return number;
}

void printLines (Session& session, const std::vector<std::string>& lines)
{
    for (const auto& line : lines)
        session.out << line << '\n';
}

VariableAddress addressIn (Words indices)
{
    if (indices.empty())
        return {};
    return element (numberIn (indices[0]), indices.size() > 1 ? numberIn (indices[1]) : -1);
}

using Engine = EngineVariables;

struct VariableType
{
    std::string_view letter;
    CoreString (*get) (Engine&, int id, VariableAddress);
    void (*set) (Engine&, int id, const std::string& value, VariableAddress);
};

template <typename Id, typename Value, Value (Engine::*getter) (Id, VariableAddress),
          void (Engine::*setter) (Id, Value, VariableAddress)>
constexpr VariableType numberType (std::string_view letter)
{
    // from_chars doesn't read a bool.
    using Typed = std::conditional_t<std::is_same_v<Value, bool>, int, Value>;

    return { letter,
             [] (Engine& engine, int id, VariableAddress address)
             { return CoreString (platform::formatDouble ("%.10g", (engine.*getter) (Id (id), address))); },
             [] (Engine& engine, int id, const std::string& value, VariableAddress address)
             { (engine.*setter) (Id (id), Value (numberIn<Typed> (value)), address); } };
}

constexpr VariableType kTypes[] {
    numberType<BoolId, bool, &Engine::getbb, &Engine::setbb> ("b"),
    numberType<IntId, std::int32_t, &Engine::getbi, &Engine::setbi> ("i"),
    numberType<LongId, std::int32_t, &Engine::getbl, &Engine::setbl> ("l"),
    numberType<ShortId, std::int16_t, &Engine::getbh, &Engine::setbh> ("h"),
    numberType<DoubleId, double, &Engine::getbd, &Engine::setbd> ("d"),
    { "s",
      [] (Engine& engine, int id, VariableAddress address) { return engine.getbs (TextId (id), address); },
      [] (Engine& engine, int id, const std::string& value, VariableAddress address)
      { engine.setbs (TextId (id), value, address); } },
};

const VariableType& typeIn (const std::string& word)
{
    const auto* type = std::ranges::find (kTypes, word, &VariableType::letter);
    if (type == std::end (kTypes))
        throw CoreAnsx ("there is no type " + word + "; they are b, i, l, h, d and s");
    return *type;
}
} // namespace

void showScreen (Session& session, Words)
{
    session.out << "page " << session.panel->page() << '\n';
    printLines (session, session.panel->screen());
}

void pressCell (Session& session, Words arguments)
{
    session.panel->press (numberIn<std::int16_t> (arguments[0]), numberIn<std::int16_t> (arguments[1]));
}

void dragCell (Session& session, Words arguments)
{
    session.panel->drag (numberIn<std::int16_t> (arguments[0]), numberIn<std::int16_t> (arguments[1]),
                         numberIn (arguments[2]), numberIn (arguments[3]));
}

void typeKeys (Session& session, Words arguments)
{
    session.panel->type (replaceAll (replaceAll (arguments[0], "\\r", "\r"), "\\b", "\b"));
}

void requestProgram (Session& session, Words arguments)
{
    session.panel->request (numberIn (arguments[0]));
}

void printMenu (Session& session, Words arguments)
{
    printLines (session, session.panel->menu (numberIn (arguments[0])));
}

void chooseFromMenu (Session& session, Words arguments)
{
    session.out << (session.panel->choose (numberIn (arguments[0]), arguments[1]) ? "true\n" : "false\n");
}

void runCycles (Session& session, Words arguments)
{
    session.panel->cycle (numberIn (arguments[0]));
}

void getVariable (Session& session, Words arguments)
{
    const auto value =
        typeIn (arguments[0])
            .get (session.engine.core(), numberIn (arguments[1]), addressIn (arguments.subspan (2)));
    session.out << value.view() << '\n';
}

void setVariable (Session& session, Words arguments)
{
    typeIn (arguments[0])
        .set (session.engine.core(), numberIn (arguments[1]), arguments[2],
              addressIn (arguments.subspan (3)));
}
} // namespace vorlan::console
