// How a library's settings turn names into paths and category keys. Nothing here looks at the disk.
#pragma once

#include "engine/documents/keywords/keywords.h"
#include "engine/library/library_settings.h"
#include "engine/library/program_entry.h"

#include <optional>

namespace vorlan
{
// In the order in which they are searched.
std::vector<CoreString> dataFoldersOf (const LibrarySettings& settings);

CoreString cacheFolderOf (const LibrarySettings& settings);
bool isCacheEnabled (const LibrarySettings& settings);

// The path of the setup container that a sub-folder names, if it names one: "Bank.v2s/" gives "BANK.V2S",
// with the folder of setup containers in front.
std::optional<CoreString> setupContainerOf (const LibrarySettings& settings, std::string_view subFolder);

// Trimmed, in upper case, and cut to three bytes unless the settings say otherwise. The cut may split a
// letter that isn't ASCII.
CoreString groupKey (const LibrarySettings& settings, std::string_view category);

inline constexpr std::array kCategoryKeys { keyword::category, keyword::subcategory1, keyword::subcategory2 };

// The group keys of a PROGRAM section's categories.
Categories categoriesOf (const LibrarySettings& settings, const CoreNode& program);

// The extension has its dot, and may be in any case.
bool hasExtension (std::string_view path, std::string_view extension);

// The new name for a program's file, which stays packed or loose. Only a program's extension counts as one:
// the dot of "Mix 1.5" belongs to the name.
CoreString renamedProgramFile (std::string_view file, std::string_view newName);
} // namespace vorlan
