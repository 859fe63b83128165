// Reads the tree of an element's section into vector nodes that have no samples yet.
#pragma once

#include "engine/program/reading/section_readers.h"
#include "engine/stages/vectors/raw_vector_node.h"

namespace vorlan
{
// Thrown for an element's section that isn't a valid tree. The message is the section's name.
class WrongShape : public CoreAnsx
{
public:
    using CoreAnsx::CoreAnsx;
};

struct LeafFile
{
    VectorNode* leaf;
    int input;
    CoreString path;
};

template <typename Root>
struct VectorTree
{
    CoreRef<Root> root;
    EngineVector<LeafFile> files; // in document order
    int nodeCount, syncWriterCount;
};

// The section Hn or RAWn. Reading its root or its tree throws WrongShape.
class ElementSection
{
public:
    ElementSection (const Section& program, std::string_view kind, int index);

    // A section without an ELEMENT isn't loaded, and has no tree.
    bool isLoaded() const { return ! elements.empty(); }

    const CoreString& name() const { return sectionName; }
    const Section& keys() const { return section; }
    Section rootKeys() const { return rootVector().child (keyword::common); }

    VectorTree<VectorNode> kernelTree (const ReadingContext&, bool withSync) const;
    VectorTree<RawVectorNode> rawTree (const ReadingContext&) const;

private:
    Section rootVector() const;

    CoreString sectionName;
    Section section;
    EngineVector<Section> elements;
};
} // namespace vorlan
