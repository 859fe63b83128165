// Reads the tree of an element's section into vector nodes that have no samples yet.
#pragma once

#include "engine/program/reading/section_readers.h"
#include "engine/stages/vectors/raw_vector_node.h"

namespace vorlan
{
// Its message is the name of the element's section.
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

// The section Hn or RAWn. All but the constructor throw WrongShape.
class ElementSection
{
public:
    ElementSection (const Section& program, std::string_view kind, int index);

    // Without any ELEMENT it is not loaded, and has no tree.
    bool isLoaded() const { return ! elements.empty(); }

    const CoreString& name() const { return sectionName; }
    const Section& keys() const { return section; }
    Section rootKeys() const { return rootVector().child (keyword::common); }

    VectorTree<VectorNode> kernelTree (const ReadingContext&, const AlgorithmTable*, bool withSync) const;
    VectorTree<RawVectorNode> rawTree (const ReadingContext&) const;

private:
    Section rootVector() const;

    CoreString sectionName;
    Section section;
    EngineVector<Section> elements;
};
} // namespace vorlan
