// The impulse elements H1, H2 and so on of a program, and the tail of a hybrid one.
#pragma once

#include "engine/program/elements/element.h"
#include "engine/program/program_header.h"

namespace vorlan
{
// A hybrid program's H1 is built twice. The head plays the first length set without a fade-out; the tail,
// which is the last record, plays the second set from where the head ends.
class ImpulseElements
{
public:
    explicit ImpulseElements (int lastElement) : records (std::size_t (lastElement) + 1) {}

    int lastElement() const { return int (records.size()) - 1; }
    int count() const { return loadedCount; }

    // Null when out of range.
    Element* find (int index)
    {
        return index >= 0 && index <= lastElement() ? &records[std::size_t (index)] : nullptr;
    }
    const Element* find (int index) const { return const_cast<ImpulseElements*> (this)->find (index); }
    const Element& tail() const { return records.back(); }

    // A load calls clear, put for each element that it has built, and start once the signals have values.
    void clear();
    void put (int index, Element);
    void start();

    // For the audio thread.
    void tick (bool mixVectors, bool forceNodes);
    void clearMarks();
    bool hasTwoBufferSets() const;

    // program_chain.h describes these edits.
    void selectVariant (int index, int variant);
    bool reload (int index, int variant, SampledTime length);
    bool setSecondFadeOut (int index, SampledTime time);
    void resetForHybridSwitch (ProgramHeader&);

    int latency = 0;
    int firstVectorRate = 0, secondVectorRate = 0;

private:
    template <typename Action>
    void forEachLoaded (Action);

    Element* findLoaded (int index);
    bool isTail (const Element& element) const { return &element == &records.back(); }
    bool isHead (const Element& element) const { return tail().active && &element == &records.front(); }

    void play (Element&, int variant);
    void applyLengths (Element&);
    void markEdited (Element&);
    void cutTail();

    EngineVector<Element> records;
    int loadedCount = 0;
};
} // namespace vorlan
