/*
 * Lets ICU cut a text at the borders of words or sentences. Callers get either the bare borders or
 * the pieces between them, trimmed and without those that hold neither letter nor digit. The
 * factory that is passed along is the only difference between words and sentences.
 */
#include "core/text/words.h"

#include <QVector>

#include <algorithm>
#include <memory>

#include <unicode/brkiter.h>

using MakeCuts = icu::BreakIterator *(*)(const icu::Locale &, UErrorCode &);

static std::vector<int> bordersOf(const QString &text, MakeCuts make)
{
    UErrorCode error = U_ZERO_ERROR;
    const std::unique_ptr<icu::BreakIterator> cuts(make(icu::Locale::getRoot(), error));
    std::vector<int> borders;
    if (!cuts)
        return borders;
    // Borrows the characters of the text instead of copying them, so the text must outlive the
    // iterator.
    const icu::UnicodeString letters(false, reinterpret_cast<const char16_t *>(text.utf16()), text.size());
    cuts->setText(letters);
    for (int border = cuts->first(); border != icu::BreakIterator::DONE; border = cuts->next())
        borders.push_back(border);
    return borders;
}

/// Those with a letter or digit.
static QStringList piecesOf(const QString &text, MakeCuts make)
{
    const std::vector<int> borders = bordersOf(text, make);
    QStringList pieces;
    // Starts at the second border; without any, as after a failure, there are no pieces.
    for (size_t i = 1; i < borders.size(); ++i) {
        const QString piece = text.mid(borders[i - 1], borders[i] - borders[i - 1]).trimmed();
        // Whole code points, as half of a surrogate pair would not count as a letter.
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

std::vector<int> wordBordersOf(const QString &text)
{
    return bordersOf(text, icu::BreakIterator::createWordInstance);
}

QStringList sentencesOf(const QString &text)
{
    return piecesOf(text, icu::BreakIterator::createSentenceInstance);
}
