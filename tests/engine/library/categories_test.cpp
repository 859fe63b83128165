// The category selection, the category tree and the listing by category.
#include "tests/engine/library/library_fixture.h"

namespace vorlan
{
using namespace test;

struct Browsing : LibraryFixture
{
    Browsing()
    {
        settings.noCategoryTruncation = true;
        library = make();
    }

    void add (int index, std::string_view name, const Texts& categories)
    {
        library->storeProgramTree (index, program (name));
        library->setLocationName (index, name);
        for (int level = 0; const auto& category : categories)
            library->setLocationCategory (index, level++, category);
    }

    void translate (std::string_view entries)
    {
        library->setCategoryTranslations (CoreRef<SectionDictionary>::make (
            folder.write ("Dictionary.xml", tag ("DICTIONARY", tag ("CATEGORY", entries)))));
    }

    Texts matches (int count) const
    {
        Texts found;
        for (int index = 0; index < count; ++index)
            found.push_back (library->matchListEntry (index).text());
        return found;
    }

    // As a menu would walk it: "A(1 - One 2 - Two) B(...)".
    std::string outline (int level = 0) const
    {
        std::string text;
        for (int child = 0, count = library->categoryChildCount(); child < count; ++child)
        {
            library->setCategoryIndex (level, child);
            text.append (child > 0 ? " " : "").append (library->currentCategoryDisplayName().view());
            if (! library->categoryLeaf())
                text += '(' + outline (level + 1) + ')';
        }
        library->setCategoryIndex (level, -1);
        return text;
    }

    Library library;
};

TEST_F (Browsing, theSelectionStepsDownAndBackWhereThereIsNothing)
{
    add (0, "P", { "B" });
    add (1, "P", { "A", "Y" });
    add (2, "P", { "A", "X" });
    add (3, "P", { "a", "X" });

    EXPECT_EQ (matches (library->matchSelectedCategories()), (Texts { "A", "B" }));
    library->setCategoryFilter (0, " a");
    EXPECT_EQ (matches (library->stepCategoryDepth (1)), (Texts { "X", "Y" }));
    EXPECT_EQ (library->matchListEntry (2), "");
    EXPECT_EQ (library->matchListEntry (-1), "");

    library->setCategoryFilter (1, "X");
    EXPECT_EQ (library->findSelectedLocations (0, 1), 0) << "this search takes the filter as it is";
    library->setCategoryFilter (0, "A");
    EXPECT_EQ (library->findSelectedLocations (0, 1), 1);
    library->setCategoryFilter (1, "X");
    library->setCategoryFilter (3, "Out of range");
    EXPECT_EQ (library->findSelectedLocations (0, 1), 2);

    EXPECT_EQ (library->stepCategoryDepth (INT32_MAX), 0);
    EXPECT_EQ (matches (library->matchTopCategories()), (Texts { "A", "B" }));
    EXPECT_EQ (matches (library->matchSelectedCategories()), (Texts { "X", "Y" }));

    library->saveCategoryFilter();
    EXPECT_EQ (matches (library->matchSelectedCategories()), (Texts { "A", "B" }));
    library->setCategoryFilter (0, "B");
    library->restoreCategoryFilter();
    EXPECT_EQ (matches (library->matchSelectedCategories()), (Texts { "X", "Y" }));
}

TEST_F (Browsing, theTreeSkipsEmptyLevelsAndSortsItsTopByTranslation)
{
    add (0, "EQ", {});
    add (1, "Late", { "AAA", "", "Z" });
    add (2, "Twin", { "AAA", "C" });
    add (3, "Twin", { "AAA", "C" });
    add (4, "Bell", { "EQ" });
    translate (tag ("AAA", "Reverb"));
    EXPECT_EQ (outline(), "");

    library->buildCategoryTree (false, 2);
    EXPECT_EQ (outline(), "EQ Reverb(Z(Late) C(Twin Twin)) EQ(Bell)");

    library->buildCategoryTree (false, 0);
    library->sortCategoryTree();
    EXPECT_EQ (outline(), "0 - EQ EQ(4 - Bell) Reverb(Z(1 - Late) C(2 - Twin 3 - Twin))");

    library->setCategoryIndex (0, 2);
    library->setCategoryIndex (1, 9);
    library->setCategoryIndex (5, 0);
    EXPECT_EQ (library->categoryChildCount(), 0);
    EXPECT_EQ (library->currentCategoryName(), "AAA");
}

TEST_F (Browsing, categoriesThatDifferInCaseShareANode)
{
    addProgram ("A [Strings].xml", list (""));
    addProgram ("B [STRINGS].xml", list (""));
    library = withList (listOf ({ "A [Strings]", "B [STRINGS]" }), { .bracketCategory = true });

    library->buildCategoryTree (true, 2);
    EXPECT_EQ (outline(), "Strings(A [Strings] B [STRINGS])");
    library->buildCategoryTree (false, 2);
    EXPECT_EQ (outline(), "STRINGS(A [Strings] B [STRINGS])");
}

TEST_F (Browsing, theListingNestsProgramsBesideTheirCategorysLabel)
{
    EXPECT_EQ (library->setupsByCategoryXml(), "<SETUP></SETUP>");
    add (17, "Bright Plate", { "REV" });
    EXPECT_EQ (library->setupsByCategoryXml(),
               "<SETUP><NODE><CATEGORY> REV (REV) </CATEGORY><NODE><NAME> 17 - Bright "
               "Plate </NAME></NODE></NODE></SETUP>");

    add (1, "EQ", { "", "Unseen" });
    add (2, "Bell", { "EQ" });
    add (3, "B1", { "REV", "HALL" });
    add (18, "Bright Plate", { "REV" });
    translate (tag ("REV", "Reverbs"));

    const auto leaf = [] (std::string_view label) { return tag ("NODE", tag ("NAME", label)); };
    const auto group = [] (std::string_view label, std::string nodes)
    { return tag ("NODE", tag ("CATEGORY", label) + nodes); };
    EXPECT_EQ (library->setupsByCategoryXml(),
               list (leaf ("1 - EQ") + group ("EQ (EQ)", leaf ("2 - Bell"))
                     + group ("Reverbs (REV)", leaf ("17 - Bright Plate") + leaf ("18 - Bright Plate")
                                                   + group ("HALL (HALL)", leaf ("3 - B1")))));
}
} // namespace vorlan
