#include "core/text/words.h"

#include <QVector>

#include <algorithm>
#include <memory>

#include <unicode/brkiter.h>

using MakeCuts = icu::BreakIterator *(*)(const icu::Locale &, UErrorCode &);

/// Those with a letter or digit.
static QStringList piecesOf(const QString &text, MakeCuts make)
{
    UErrorCode error = U_ZERO_ERROR;
    const std::unique_ptr<icu::BreakIterator> cuts(make(icu::Locale::getRoot(), error));
    QStringList pieces;
    if (!cuts)
        return pieces;
    const icu::UnicodeString letters(false, reinterpret_cast<const char16_t *>(text.utf16()), text.size());
    cuts->setText(letters);
    for (int start = cuts->first(), end = cuts->next(); end != icu::BreakIterator::DONE; start = end, end = cuts->next()) {
        const QString piece = text.mid(start, end - start).trimmed();
        const QVector<uint> own = piece.toUcs4();
        if (std::any_of(own.begin(), own.end(), [](uint letter) { return QChar::isLetterOrNumber(letter); }))
            pieces.append(piece);
    }
    return pieces;
}

QStringList wordsOf(const QString &text)
{
    return piecesOf(text, icu::BreakIterator::createWordInstance);
}

QStringList sentencesOf(const QString &text)
{
    return piecesOf(text, icu::BreakIterator::createSentenceInstance);
}
