/*
 * Answers separate questions about spacing and about characters without width. Nothing is kept
 * between calls or changed in the text.
 */
#include "core/text/shown_formats.h"

#include "core/text/text_layout.h"

std::optional<int> txEnlargedSpacing(ITextStream *stream, int paragraph)
{
    zbase::tv_stdptr<KTextParaBase> para;
    if (FAILED(stream->GetCurTextPara(paragraph, para.put(), nullptr)) || !para)
        return {};
    const int own = int(para->GetPropA(Pap::LineSpacing, nullptr, nullptr));
    if (!TxLineSpacing::isTwips(own))
        return {};
    TxSourceReader reader(stream, nullptr, 1, TxUpright::None);
    reader.goTo(paragraph, 0);
    TxParaSource source;
    // Only a fixed spacing that the reader gives back differently counts as enlarged.
    if (!reader.next(source) || source.para.lineSpacing == own)
        return {};
    return source.para.lineSpacing;
}

int txLetterSpacing(KTextFontBase *font)
{
    constexpr int PerTwip = 5;
    int size = 0, isInherited = 0;
    font->GetSize(&size);
    const int spacing = int(font->GetPropA(Chp::Spacing, &isInherited)), closest = isInherited ? 12 : 4; // another's design may not hide the point of "1.5"
    // At a size of 240, own spacing stays within -300 and 3600, inherited spacing within -100 and
    // 3600.
    return qBound(-size * PerTwip / closest, spacing, size * PerTwip * 3);
}

bool txHasWidth(const QString &text, int at)
{
    constexpr ushort NonJoiner = 0x200C, Joiner = 0x200D, FirstComplex = 0x0590;
    const QChar sign = text.at(at), before = at ? text.at(at - 1) : QChar();
    // A joiner belongs to the complex letter right before it; at the start of the text, or after
    // another format character, it has no width.
    const bool isPartOfLetter = (sign == NonJoiner || sign == Joiner) && before.unicode() >= FirstComplex && before.category() != QChar::Other_Format;
    return sign.category() != QChar::Other_Format || isPartOfLetter;
}

int txStretch(const QString &text, int from, int end)
{
    // The answer is at least 1, even when from is the last character, so a loop that adds it moves
    // on.
    int behind = from + 1;
    while (behind < end && txHasWidth(text, behind) == txHasWidth(text, from))
        ++behind;
    return behind - from;
}
