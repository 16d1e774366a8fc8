#pragma once
// Rich text, as word processors copy and write it.
#include <QByteArray>
#include <QStringList>

#include <vector>

struct RichRun {
    QString text; ///< with tabs, and line feeds for breaks
    QString style; ///< as style sheets say it
    QString link;
};

struct RichParagraph {
    std::vector<RichRun> runs;
    QString styleName;
    QString sign; ///< of a point, as it was written
    int outlineLevel = -1; ///< from 0; negative: not said
    int listLevel = 0; ///< from 0
    int alignment = 0; ///< TxAlign; 0: not said
    double left = 0, firstLine = 0; ///< points
    QString tabStops; ///< as style sheets say them
    bool toLeft = false; ///< people read it that way
    bool isInTable = false, endsCell = false, endsRow = false;
    std::vector<RichParagraph> notes {}; ///< what its raised numbers refer to
};

bool isRichText(const QByteArray &bytes);
/// Damaged files give what can be read of them. signs: those of all paragraphs, where points have none of their own.
std::vector<RichParagraph> readRichText(const QByteArray &bytes, const QStringList &signs = {});
/// The same for those who know web pages.
QString richTextAsMarkup(const QByteArray &bytes, const QStringList &signs = {});
/// The files of its pictures, in their order.
std::vector<QByteArray> picturesInRichText(const QByteArray &bytes);
/// What stands before each paragraph of an open document, which presentation programs copy beside rich text without numbers.
QStringList pointSignsIn(const QByteArray &document);
