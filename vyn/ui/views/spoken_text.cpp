/*
 * Gives a speech client the text being edited, its lines and formats, and lets it move the
 * selection. Positions index the text stream of the control, and spokenText keeps its string the
 * same length while it replaces marks, so a position found in that string can be passed to the
 * other functions. Each of them accepts a null control and then returns something empty or leaves
 * its output arguments alone.
 */
#include "vyn/ui/views/spoken_text.h"

#include "core/chart/chart_layer.h"
#include "core/chart/chart_parts.h"
#include "core/chart/chart_text_frame.h"
#include "core/maths/math_manager.h"
#include "core/maths/math_tree.h"
#include "core/text/spelling/spell_checker.h"
#include "core/text/text_edit.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_layout.h"
#include "core/text/text_selection.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/tables/model/table_graphic.h"
#include "vyn/ui/views/spoken_shape.h"

#include <QCoreApplication>

namespace {

/// Where a text stands, unless that is a shape of its own.
QString placeOf(const drawing::AbstractTextFrame *frame)
{
    // Text in a chart is named after the part it belongs to. Other frames are looked up as table
    // cells, and a frame that is neither gives an empty place.
    if (const auto *words = dynamic_cast<const chart::KCTTextFrame *>(frame)) {
        const auto *chart = dynamic_cast<const chart::KCTChartLayer *>(words->getParent());
        return chart ? chart::nameOf(chart->shown(), words->of()) : QString();
    }
    const auto *cell = dynamic_cast<const objtable::CellModel *>(frame->getParent());
    const objtable::TableGraphic *table = cell ? cell->table() : nullptr;
    int row = 0, column = 0;
    return table && table->find(cell, &row, &column) ? cellsInWords(table->area(row, column)) : QString();
}

QString levelAt(AbstractTextStream *text, int position)
{
    zbase::tv_stdptr<IKTextPara> para;
    int level = 0, hasBullet = 0;
    if (FAILED(text->GetTextParaByIndex(text->LocateParaGCP(position), 1, para.put(), nullptr)) || !para)
        return {};
    para->GetOutline(&level);
    para->GetVisible(&hasBullet);
    // Levels are stored from 0 and spoken from 1. A paragraph at level 0 without a bullet is plain
    // text, so no level is told.
    return level || hasBullet ? QCoreApplication::translate("SpokenView", "Level %1").arg(level + 1) : QString();
}

AbstractTextStream *textOf(drawing::TextFrameControl *control)
{
    return control ? control->textFrame()->ensureTextStream() : nullptr;
}

}

WrittenText spokenText(drawing::TextFrameControl *control)
{
    AbstractTextStream *text = textOf(control);
    if (!text)
        return {};
    const drawing::TextSelection *selection = control->getTextSelection(false);
    WrittenText spoken;
    spoken.of = control->textFrame();
    spoken.anchor = selection->getRef();
    spoken.caret = selection->getInsertion();
    // The last character of the stream is left out; selectSpoken bounds its positions by the same
    // length less one.
    spoken.text = text->text(0, text->GetLength() - 1);
    // Every character keeps its place.
    for (QChar &c : spoken.text) {
        if (c == QChar(TxParagraphMark) || c == QChar(TxLineBreak))
            c = QLatin1Char('\n');
        else if (c == QChar(omath::StartMark) || c == QChar(omath::EndMark))
            c = QLatin1Char(' ');
    }
    if (const IKOMathMgr *maths = control->textFrame()->isMath() ? control->textFrame()->mathMgr() : nullptr) {
        for (const TxBeanGCPRange &equation : maths->equations()) {
            // Parts of an equation that are not drawn are overwritten with as many spaces, not
            // removed, or the anchor, the caret and the ranges still to come would point at the
            // wrong characters.
            for (const TxBeanGCPRange &part : omath::undrawnIn(maths->tree(equation)))
                spoken.text.replace(part.start, part.length, QString(part.length, QLatin1Char(' ')));
        }
    }
    // An outline shows the texts of many shapes as one.
    const std::vector<TxPart> parts = text->partsOf({ spoken.caret, 0 });
    // The part at the caret tells which stream really holds the text. If that is another stream
    // than the edited one, its slide is named first, as in "Slide 3, Level 2".
    AbstractTextStream *stored = parts.empty() ? text : parts.front().text;
    ISlideBase *slide = stored != text ? getSlideBase(stored->GetTextFrame()) : nullptr;
    int index = 0;
    QStringList words { placeOf(stored->GetTextFrame()), levelAt(text, spoken.caret) };
    if (slide && SUCCEEDED(slide->getIndex(&index)))
        words.prepend(QCoreApplication::translate("SpokenView", "Slide %1").arg(index + 1));
    // Empty pieces must go before the join, or the name would have stray commas.
    words.removeAll(QString());
    spoken.name = words.join(QLatin1String(", "));
    return spoken;
}

void spokenLine(drawing::TextFrameControl *control, int position, int *start, int *end)
{
    auto *visual = control ? dynamic_cast<drawing::AbstractTextframeVisual *>(control->getVisual()) : nullptr;
    const ZavRenderCache *lines = visual && visual->viewHit() ? visual->viewHit()->upToDateCache() : nullptr;
    // Without lines that are laid out, *start and *end keep what the caller put there.
    if (!lines || lines->lines().empty())
        return;
    const drawing::TextSelection *selection = control->getTextSelection(false);
    // Where a line wraps, one position is both the end of a line and the start of the next. The
    // type of the selection tells which is meant, but it applies to the caret alone, so other
    // positions are taken as they are.
    const bool isBehindLine = position == selection->getInsertion() && selection->getTextSelectionType() == TxSelCaretAtLineEnd;
    const int line = lines->lineAt(position, isBehindLine);
    *start = lines->lineStart(line);
    *end = lines->lineEnd(line);
}

QString spokenFormats(drawing::TextFrameControl *control, int position, int *start, int *end)
{
    AbstractTextStream *text = textOf(control);
    zbase::tv_stdptr<IKTextFont> font;
    TxBeanGCPRange run;
    // A failure here returns an empty string before *start and *end are touched.
    if (!text || FAILED(text->GetTextFontByIndex(text->LocateSpanGCP(position), 1, font.put(), &run)) || !font)
        return {};
    *start = run.start;
    *end = run.end();
    int bold = 0, italic = 0, underline = 0, size = 0;
    zbase::tv_bstr name;
    font->GetBold(&bold);
    font->GetItalic(&italic);
    font->GetUnderline(&underline);
    font->GetSize(&size);
    font->GetName(name.put(), IKTextFont::Latin);
    constexpr int TwipsPerPoint = 20;
    // The size is divided as a double so that half points survive: 210 twips give 10.5pt.
    QString formats = QStringLiteral("font-family:%1;font-size:%2pt;").arg(name.toQString()).arg(double(size) / TwipsPerPoint);
    formats += QLatin1String(bold ? "font-weight:bold;" : "") + QLatin1String(italic ? "font-style:italic;" : "")
        + QLatin1String(underline ? "text-underline-type:single;" : "");
    SpellChecker *checker = SpellChecker::instance();
    if (!checker->rules().marksWords)
        return formats;
    // The range returned must have one format throughout, so misspelt words cut the font run. With
    // a run of 0 to 20 and a mistake at 5 to 9, position 6 gives 5 to 9 marked invalid, position 2
    // gives 0 to 5, and position 12 gives 9 to 20.
    for (const SpellChecker::Mistake &mistake : checker->mistakesIn(text, SpellChecker::AtOnce)) {
        const TxBeanGCPRange &word = mistake.range;
        if (word.start <= position && position < word.end()) {
            *start = qMax(*start, word.start);
            *end = qMin(*end, word.end());
            formats += QLatin1String("invalid:spelling;");
        } else if (word.end() <= position) {
            *start = qMax(*start, word.end());
        } else {
            *end = qMin(*end, word.start);
        }
    }
    return formats;
}

void selectSpoken(drawing::TextFrameControl *control, int anchor, int caret)
{
    AbstractTextStream *text = textOf(control);
    if (!text)
        return;
    // Positions from outside may be stale or out of range, so both are bounded: in a stream of
    // length 6 they end up between 0 and 5.
    const int last = text->GetLength() - 1;
    control->getTextSelection(false)->setTextRange(qBound(0, anchor, last), qBound(0, caret, last));
    // The editor is told of the move separately, after the new range is in place.
    if (const auto editor = zbase::queryInterface<IKTextEditEx>(control->getFilterHelper()))
        editor->OnSelectionMoved();
}
