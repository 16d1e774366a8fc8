#pragma once
// Slide numbers as people type them: "1, 3, 5-8", "4-" for all from there on, "8-5" backwards.
#include <QStringList>

#include <utility>
#include <vector>

class KVPresentation;
struct IPrintOption;

class KPrintRangeParser {
public:
    KPrintRangeParser(KVPresentation *presentation, const QString &text);

    /// False for anything but numbers of slides that exist. Applying writes the ranges into the print options.
    bool parseAndApply(bool apply);
    const std::vector<std::pair<int, int>> &ranges() const { return m_ranges; }
    bool hasOpenRanges() const { return !m_openTexts.isEmpty(); }
    /// Asks whether ranges without an end were meant so; true when nothing has to be asked.
    bool confirmEndPageEmpty() const;

private:
    bool parseRange(const QString &part, int first, int last);

    KVPresentation *m_presentation;
    const QString m_text;
    QString m_normalized;
    std::vector<std::pair<int, int>> m_ranges;
    QStringList m_openTexts, m_openStarts;
};

/// All slides are printed when the chosen show or numbers are gone meanwhile.
void forgetLostPrintRange(KVPresentation *presentation);
/// "1-3,5" of the ranges in the print options.
QString buildRangeText(IPrintOption *options);
/// The numbers of the first and the last slide; 0 and -1 when there is none.
std::pair<int, int> slideNumbers(KVPresentation *presentation);
