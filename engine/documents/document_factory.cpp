// Documents by dialect number, and the stored text of a container's table of contents.
#include "engine/documents/document_factory.h"

#include "engine/documents/dialect_document.h"
#include "engine/documents/keywords/constant_texts.h"
#include "engine/runtime/numbers/checksums.h"
#include "engine/runtime/text/text_editing.h"

#include <array>

namespace vorlan
{
namespace
{
constexpr char kHeaderStart = '$', kHeaderEnd = '@';
constexpr std::size_t kDialectDigits = 2;

template <typename Document>
CoreRef<CoreXmlb> makeScrambled (std::string_view key)
{
    return CoreRef<Document>::make (key);
}

constexpr std::array kScrambledDialects { makeScrambled<CoreXml2>, makeScrambled<CoreXml3>,
                                          makeScrambled<CoreXml4>, makeScrambled<CoreXml5>,
                                          makeScrambled<CoreXml6>, makeScrambled<CoreXml7>,
                                          makeScrambled<CoreXml8> };

// The absolute value of the hash as a signed integer. INT32_MIN stays negative.
CoreString keyFor (std::string_view text)
{
    const auto bits = hash (text);
    return CoreString::constructFromInt (std::int32_t (std::int32_t (bits) < 0 ? 0 - bits : bits));
}

// A key or text that is missing reads as one blank.
std::string_view tailOrBlank (std::string_view text, std::size_t start)
{
    return start < text.size() ? text.substr (start) : texts::blank;
}
} // namespace

CoreRef<CoreXmlb> createKeywordDocument (std::uint32_t dialect, std::string_view key)
{
    if (dialect == kPlainDialect)
        return CoreRef<CoreXml_>::make();
    if (const auto row = dialect - (kPlainDialect + 1); row < kScrambledDialects.size())
        return kScrambledDialects[row](key);
    return CoreRef<CoreXmlb>::make (dialect);
}

CoreString documentToTocText (CoreXmlb& document)
{
    auto text = document.toText (false, false);
    if (document.documentType() == kPlainDialect)
        return text;

    const auto key = keyFor (text);
    document.setKey (key);

    const auto dialect = padLeft (intToText (std::int32_t (document.documentType())), kDialectDigits, '0');
    std::string stored (1, kHeaderStart);
    stored.append (dialect.view()).append (key.view()).append (1, kHeaderEnd);
    return stored.append (document.toText (false, false).view());
}

CoreRef<CoreXmlb> parseTocText (std::string_view text)
{
    auto document = createKeywordDocument();

    const auto headerEnd =
        text.size() > 3 && text.front() == kHeaderStart ? text.find (kHeaderEnd) : text.npos;
    if (headerEnd != text.npos)
    {
        const auto header = text.substr (1, headerEnd - 1);
        const auto dialect = CoreString (header.substr (0, kDialectDigits)).toInt();
        document = createKeywordDocument (std::uint32_t (dialect), tailOrBlank (header, kDialectDigits));
        text = tailOrBlank (text, headerEnd + 1);
    }

    document->parse (text);
    return document;
}
} // namespace vorlan
