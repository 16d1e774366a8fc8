/*
 * Fills the galleries of shapes, shape styles, effects, WordArt and text warps, and carries out
 * what is chosen there. The shapes gallery notes a number and runs the core command, which reads
 * it back through Get(). The others share KFormatGalleryCommand: hovering runs applyTo() on the
 * selected items inside a preview that is taken back, a click runs it in a step that stays. An
 * entry is known by its index alone, so the order of a model must match the table that applyTo()
 * reads.
 */
#include "core/app/gallery/shape_galleries.h"

#include "core/app/application/application.h"
#include "core/app/command/format_helper.h"
#include "core/app/gallery/gradient_stops.h"
#include "core/app/gallery/shape_sample.h"
#include "core/app/style/draw_help.h"
#include "core/base/units.h"
#include "core/layer/format_guard.h"
#include "core/app/window/main_window.h"
#include "core/base/com_object.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/shape_style_gallery.h"
#include "core/drawing/shape_types.h"
#include "core/drawing/text_warp.h"
#include "core/drawing/theme.h"
#include "core/edit/selected_formats.h"
#include "core/edit/shape_commands.h"
#include "core/layer/application.h"
#include "core/layer/change_hints.h"
#include "core/runtime/settings.h"
#include "core/text/marked_words.h"
#include "core/text/text_edit_filter.h"
#include "core/text/text_formats.h"
#include "core/text/text_frame_control.h"
#include "core/text/text_frame_property.h"
#include "core/text/text_frame_visual.h"

#include <QHash>
#include <QPainter>

#include <algorithm>

using namespace drawing;

namespace {

QRect inner(const QRect &rect, double margin)
{
    return rect.adjusted(px(margin), px(margin), -px(margin), -px(margin));
}

// --- Forms

struct ShapeSection {
    // The source text, not a translation. section() is compared with it and tr() translates it for
    // display, so a section is found in whatever language the program speaks.
    const char *title;
    // A number is a preset type in the lower 16 bits, perhaps with DrawArrow or DrawDoubleArrow
    // added as a flag. The other Draw numbers stand for themselves and have to be sorted out
    // before the lower bits are read.
    std::vector<int> shapes;
};

const std::vector<ShapeSection> &sections()
{
    static const std::vector<ShapeSection> all {
        { QT_TRANSLATE_NOOP("KxGalleryShapesCommand", "Lines"),
            // Straight ones stay with the shapes that they join, too.
            { ShapeStraightConnector1, ShapeStraightConnector1 | DrawArrow, ShapeStraightConnector1 | DrawDoubleArrow, ShapeBentConnector3,
                ShapeBentConnector3 | DrawArrow, ShapeBentConnector3 | DrawDoubleArrow, ShapeCurvedConnector3, ShapeCurvedConnector3 | DrawArrow, ShapeCurvedConnector3 | DrawDoubleArrow,
                DrawCurve, DrawFreeform, DrawScribble } },
        { QT_TRANSLATE_NOOP("KxGalleryShapesCommand", "Rectangles"),
            { ShapeRect, ShapeRoundRect, ShapeSnip1Rect, ShapeSnip2SameRect, ShapeSnip2DiagRect, ShapeSnipRoundRect, ShapeRound1Rect, ShapeRound2SameRect,
                ShapeRound2DiagRect } },
        { QT_TRANSLATE_NOOP("KxGalleryShapesCommand", "Basic Shapes"),
            { DrawTextBox, DrawVerticalTextBox, ShapeEllipse, ShapeTriangle, ShapeRtTriangle, ShapeParallelogram, ShapeTrapezoid, ShapeDiamond,
                ShapePentagon, ShapeHexagon, ShapeHeptagon, ShapeOctagon, ShapeDecagon, ShapeDodecagon, ShapePie, ShapeChord, ShapeTeardrop, ShapeFrame,
                ShapeHalfFrame, ShapeCorner, ShapeDiagStripe, ShapePlus, ShapePlaque, ShapeCan, ShapeCube, ShapeBevel, ShapeDonut, ShapeNoSmoking,
                ShapeBlockArc, ShapeFoldedCorner, ShapeSmileyFace, ShapeHeart, ShapeLightningBolt, ShapeSun, ShapeMoon, ShapeCloud, ShapeArc,
                ShapeBracketPair, ShapeBracePair, ShapeLeftBracket, ShapeRightBracket, ShapeLeftBrace, ShapeRightBrace } },
        { QT_TRANSLATE_NOOP("KxGalleryShapesCommand", "Block Arrows"),
            { ShapeRightArrow, ShapeLeftArrow, ShapeUpArrow, ShapeDownArrow, ShapeLeftRightArrow, ShapeUpDownArrow, ShapeQuadArrow, ShapeLeftRightUpArrow,
                ShapeBentArrow, ShapeUturnArrow, ShapeLeftUpArrow, ShapeBentUpArrow, ShapeCurvedRightArrow, ShapeCurvedLeftArrow, ShapeCurvedUpArrow,
                ShapeCurvedDownArrow, ShapeStripedRightArrow, ShapeNotchedRightArrow, ShapeHomePlate, ShapeChevron, ShapeRightArrowCallout,
                ShapeDownArrowCallout, ShapeLeftArrowCallout, ShapeUpArrowCallout, ShapeLeftRightArrowCallout, ShapeQuadArrowCallout, ShapeCircularArrow } },
        { QT_TRANSLATE_NOOP("KxGalleryShapesCommand", "Equation Shapes"),
            { ShapeMathPlus, ShapeMathMinus, ShapeMathMultiply, ShapeMathDivide, ShapeMathEqual, ShapeMathNotEqual } },
        { QT_TRANSLATE_NOOP("KxGalleryShapesCommand", "Flowchart"),
            { ShapeFlowChartProcess, ShapeFlowChartAlternateProcess, ShapeFlowChartDecision, ShapeFlowChartInputOutput, ShapeFlowChartPredefinedProcess,
                ShapeFlowChartInternalStorage, ShapeFlowChartDocument, ShapeFlowChartMultidocument, ShapeFlowChartTerminator, ShapeFlowChartPreparation,
                ShapeFlowChartManualInput, ShapeFlowChartManualOperation, ShapeFlowChartConnector, ShapeFlowChartOffpageConnector, ShapeFlowChartPunchedCard,
                ShapeFlowChartPunchedTape, ShapeFlowChartSummingJunction, ShapeFlowChartOr, ShapeFlowChartCollate, ShapeFlowChartSort, ShapeFlowChartExtract,
                ShapeFlowChartMerge, ShapeFlowChartOnlineStorage, ShapeFlowChartDelay, ShapeFlowChartMagneticTape, ShapeFlowChartMagneticDisk,
                ShapeFlowChartMagneticDrum, ShapeFlowChartDisplay } },
        { QT_TRANSLATE_NOOP("KxGalleryShapesCommand", "Stars and Banners"),
            { ShapeIrregularSeal1, ShapeIrregularSeal2, ShapeStar4, ShapeStar5, ShapeStar6, ShapeStar7, ShapeStar8, ShapeStar10, ShapeStar12, ShapeStar16,
                ShapeStar24, ShapeStar32, ShapeRibbon2, ShapeRibbon, ShapeEllipseRibbon2, ShapeEllipseRibbon, ShapeVerticalScroll, ShapeHorizontalScroll,
                ShapeWave, ShapeDoubleWave } },
        { QT_TRANSLATE_NOOP("KxGalleryShapesCommand", "Callouts"),
            { ShapeWedgeRectCallout, ShapeWedgeRoundRectCallout, ShapeWedgeEllipseCallout, ShapeCloudCallout, ShapeBorderCallout1, ShapeBorderCallout2,
                ShapeBorderCallout3, ShapeAccentCallout1, ShapeAccentCallout2, ShapeAccentCallout3, ShapeCallout1, ShapeCallout2, ShapeCallout3,
                ShapeAccentBorderCallout1, ShapeAccentBorderCallout2, ShapeAccentBorderCallout3 } },
        { QT_TRANSLATE_NOOP("KxGalleryShapesCommand", "Action Buttons"),
            { ShapeActionButtonBackPrevious, ShapeActionButtonForwardNext, ShapeActionButtonBeginning, ShapeActionButtonEnd, ShapeActionButtonHome,
                ShapeActionButtonInformation, ShapeActionButtonReturn, ShapeActionButtonMovie, ShapeActionButtonDocument, ShapeActionButtonSound,
                ShapeActionButtonHelp, ShapeActionButtonBlank } },
    };
    return all;
}

/// Others are drawn, and can't be what a shape becomes.
bool isForm(int shape)
{
    // A number with the DrawArrow bit can't be below DrawArrow, so the comparison drops it. A
    // connector without arrows passes it and needs the second test.
    return shape < DrawArrow && !isConnectorType(PresetShapeType(shape));
}

const QString kRecentShapes = QStringLiteral("RecentShapes");

/// Always a whole row, which begins with the usual ones: or all rows below would move once somebody draws.
QVector<int> recentShapes()
{
    // As many as ShapesModel has columns. Change both together, or the row is no longer whole.
    constexpr int Count = 12;
    QVector<int> shapes;
    for (const QString &entry : KxSettings().value(kRecentShapes).toString().split(QLatin1Char(','), Qt::SkipEmptyParts)) {
        // Another version may have had other ones.
        const int shape = entry.toInt();
        // Text that is no number becomes 0 and has to pass this test like the rest, so a damaged
        // setting can't bring in a shape that no section offers.
        const bool isOffered = std::any_of(sections().begin(), sections().end(), [shape](const ShapeSection &section) {
            return std::find(section.shapes.begin(), section.shapes.end(), shape) != section.shapes.end();
        });
        if (isOffered)
            shapes.append(shape);
    }
    constexpr int Usual[Count] = { DrawTextBox, ShapeStraightConnector1, ShapeStraightConnector1 | DrawArrow, ShapeBentConnector3 | DrawArrow, ShapeRect,
        ShapeRoundRect, ShapeEllipse, ShapeTriangle, ShapeRightArrow, ShapeDownArrow, ShapeStar5, ShapeWedgeRectCallout };
    // Fills up behind the stored ones without repeating any. If only a heart is stored, it comes
    // first and eleven usual ones follow, from the text box to the star; the callout finds no
    // room.
    for (const int usual : Usual) {
        if (shapes.size() < Count && !shapes.contains(usual))
            shapes.append(usual);
    }
    return shapes;
}

/// Those that are there keep their place.
void rememberShape(int shape)
{
    // Works on the filled row, so there is a last one to remove. On a fresh row a heart goes to
    // the front and the callout at the end drops out. From then on the usual ones are stored as
    // well, as part of the row.
    QVector<int> shapes = recentShapes();
    if (shapes.contains(shape))
        return;
    shapes.removeLast();
    shapes.prepend(shape);
    QStringList entries;
    for (const int recent : qAsConst(shapes))
        entries.append(QString::number(recent));
    KxSettings().setValue(kRecentShapes, entries.join(QLatin1Char(',')));
}

QString titleOf(int shape)
{
    switch (shape) {
    case DrawCurve: return KxGalleryShapesCommand::tr("Curve");
    case DrawFreeform: return KxGalleryShapesCommand::tr("Freeform");
    case DrawScribble: return KxGalleryShapesCommand::tr("Scribble");
    case DrawTextBox: return KxGalleryShapesCommand::tr("Text Box");
    case DrawVerticalTextBox: return KxGalleryShapesCommand::tr("Vertical Text Box");
    default: break;
    }
    // The switch has to come first: cut to 16 bits, a Draw number would be taken for some preset
    // type.
    const auto type = PresetShapeType(shape & 0xFFFF);
    // People know the straight connector as a line, so it takes the title of that shape.
    const QString form = presetShapeTitle(type == ShapeStraightConnector1 ? ShapeLine : type);
    return shape & DrawArrow ? KxGalleryShapesCommand::tr("%1, Arrow").arg(form) : shape & DrawDoubleArrow ? KxGalleryShapesCommand::tr("%1, Double Arrow").arg(form) : form;
}

class ShapeItem : public KGalleryModelAbstractItem {
public:
    ShapeItem(KGalleryAbstractModel *model, int shape)
        : KGalleryModelAbstractItem(model)
        , shape(shape)
    {
        setDetail(titleOf(shape));
        setHSpace(px(1));
        setVSpace(px(1));
    }
    QSize sizeHint(ViewType) const override { return QSize(px(24), px(24)); }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const KSkinColors &c = KAppSkin::instance()->colors();
        QRect box = inner(rect, 4);
        painter->setPen(QPen(c.text, KQIVStyle::dpiScaled(1.1), Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
        painter->setRenderHint(QPainter::Antialiasing);
        if (shape == DrawTextBox || shape == DrawVerticalTextBox) {
            painter->drawRect(box);
            painter->save();
            QFont font = QFont(QStringLiteral("Liberation Sans"));
            font.setPixelSize(px(10));
            painter->setFont(font);
            // Moves the origin to the middle of the box and draws the letter around it, so the
            // turn by 90 degrees for vertical text leaves it in its place. restore() takes back
            // both before the next entry is painted.
            painter->translate(box.center() + QPointF(0.5, 0.5));
            painter->rotate(shape == DrawVerticalTextBox ? 90 : 0);
            painter->drawText(QRectF(-px(8), -px(8), px(16), px(16)), Qt::AlignCenter, QStringLiteral("A"));
            painter->restore();
            return;
        }
        // Counts on the order of the numbers: a connector with an arrow flag must stay below
        // DrawCurve to reach the sample further down. A new number at or above DrawCurve would be
        // painted as the scribble, which is what the last branch draws.
        if (shape >= DrawCurve) {
            const QPointF a = box.bottomLeft(), b = box.topRight(), m = box.center();
            QPainterPath path(a);
            if (shape == DrawCurve)
                path.cubicTo(m - QPointF(px(1), px(9)), m + QPointF(px(1), px(9)), b);
            else if (shape == DrawFreeform)
                path.addPolygon(QVector<QPointF> { a, QPointF(box.left() + px(3), box.top() + px(2)), m, QPointF(m.x() + px(2), box.top()), b, box.bottomRight(), a });
            else
                path.cubicTo(box.topLeft(), box.bottomRight(), m - QPointF(0, px(3))), path.quadTo(box.topLeft(), b);
            painter->drawPath(path);
            return;
        }
        const auto form = PresetShapeType(shape & 0xFFFF);
        const bool line = form == ShapeLine || isConnectorType(form);
        KShapeSample sample;
        sample.shape = form;
        sample.fill = line ? Fill::No : Fill(Color::fromQColor(c.surface));
        sample.line.setWidth(0.85 * EmuPerPoint);
        sample.line.setFill(Fill(Color::fromQColor(c.text)));
        // The tail is where the line ends and the head where it starts. A single arrow therefore
        // gets a tail end, and a double one gets both.
        if (shape & (DrawArrow | DrawDoubleArrow))
            sample.line.setTailEndType(EndArrow);
        if (shape & DrawDoubleArrow)
            sample.line.setHeadEndType(EndArrow);
        sample.line.setTailEndLength(EndShort);
        sample.line.setTailEndWidth(EndNarrow);
        sample.line.setHeadEndLength(EndShort);
        sample.line.setHeadEndWidth(EndNarrow);
        // Wide forms look wrong in a square.
        static const QVector<int> wide { ShapeRect, ShapeRoundRect, ShapeSnip1Rect, ShapeSnip2SameRect, ShapeSnip2DiagRect, ShapeSnipRoundRect, ShapeRound1Rect,
            ShapeRound2SameRect, ShapeRound2DiagRect, ShapeParallelogram, ShapeFlowChartProcess, ShapeFlowChartAlternateProcess, ShapeFlowChartTerminator,
            ShapeFlowChartPreparation, ShapeFlowChartInputOutput, ShapeHomePlate };
        // At a scale of 1 a cell of 24 less the margin of 4 on each side leaves 16 by 16. Wide
        // forms get 16 by 12 of it, the left-right arrow 16 by 10 and the up-down arrow 10 by 16.
        if (wide.contains(form))
            box.adjust(0, px(2), 0, -px(2));
        if (form == ShapeLeftRightArrow)
            box.adjust(0, px(3), 0, -px(3));
        if (form == ShapeUpDownArrow)
            box.adjust(px(3), 0, -px(3), 0);
        // So small, usual corners all look alike.
        constexpr double Corner = 45000;
        // The keys must be the adjust names of the preset itself. Where a preset has two, the one
        // that is set belongs to the corners it cuts by default: adj2 for ShapeSnip2DiagRect, adj1
        // for ShapeRound2DiagRect.
        static const QHash<int, AdjustValues> corners { { ShapeRoundRect, { { "adj", 30000 } } }, { ShapeSnip1Rect, { { "adj", Corner } } },
            { ShapeSnip2SameRect, { { "adj1", Corner } } }, { ShapeSnip2DiagRect, { { "adj2", Corner } } },
            { ShapeSnipRoundRect, { { "adj1", Corner }, { "adj2", Corner } } }, { ShapeRound1Rect, { { "adj", Corner } } },
            { ShapeRound2SameRect, { { "adj1", Corner } } }, { ShapeRound2DiagRect, { { "adj1", Corner } } } };
        // A form that isn't in the table gets an empty list, so only the cut and rounded
        // rectangles are changed.
        sample.adjusts = corners.value(form);
        if (isLineCallout(form)) // their lines reach out of them
            box.adjust(px(5), px(1), 0, -px(3));
        sample.paint(painter, box, KQIVStyle::dpi());
    }
    const int shape;
};

class ShapesModel : public KGalleryAbstractModel {
public:
    explicit ShapesModel(KxGalleryShapesCommand *command)
        : KGalleryAbstractModel(nullptr, command)
        , m_command(command)
    {
        setColumns(12);
    }
    bool prepareItems() override
    {
        clear();
        const auto add = [this](const QString &title, QVector<int> shapes) {
            if (m_command->hasOnlyForms())
                shapes.erase(std::remove_if(shapes.begin(), shapes.end(), [](int shape) { return !isForm(shape); }), shapes.end());
            // Without this a section that lost its shapes would still show its title: Lines does
            // when only forms are wanted, as it holds nothing but connectors and drawn lines.
            if (shapes.isEmpty())
                return;
            addElement(new KGalleryModelTitleItem(title, this));
            bool first = true;
            for (int shape : shapes) {
                auto *item = new ShapeItem(this, shape);
                // True for the first shape alone, which begins a new line below the title; the
                // others follow it in the row.
                item->setToNewLine(std::exchange(first, false));
                addElement(item);
            }
        };
        const QString &only = m_command->section();
        // The recent row belongs to the full gallery. One that shows a single section leaves it
        // out.
        if (only.isEmpty())
            add(KxGalleryShapesCommand::tr("Recently Used Shapes"), recentShapes());
        for (const ShapeSection &section : sections()) {
            if (only.isEmpty() || only == QLatin1String(section.title))
                add(KxGalleryShapesCommand::tr(section.title), QVector<int>(section.shapes.begin(), section.shapes.end()));
        }
        return true;
    }

private:
    const KxGalleryShapesCommand *const m_command;
};

}

KxGalleryShapesCommand::KxGalleryShapesCommand(QObject *host, QObject *parent)
    : KxGalleryCommand(host, parent)
{
    // The model asks this command for its section and for hasOnlyForms() when it prepares its
    // items, not now, so both can still be set after the constructor.
    setDataSource(createModel(this));
    connect(dataSource(), &KGalleryAbstractModel::indexDblClicked, this, &KxGalleryShapesCommand::on_indexDblClicked);
}

KGalleryAbstractModel *KxGalleryShapesCommand::createModel(KxGalleryShapesCommand *command)
{
    return new ShapesModel(command);
}

void KxGalleryShapesCommand::copyProperties(KCommand *target)
{
    KxGalleryCommand::copyProperties(target);
    // The copy has a model of its own that asks the copy, so it must know its section and whether
    // it shows forms only.
    target->setProperty("section", m_section);
    target->setProperty("forms", m_hasOnlyForms);
}

void KxGalleryShapesCommand::beforePopup()
{
    // The recent row may have changed since the last popup, so the items are prepared again.
    dataSource()->setDirty();
    KxGalleryCommand::beforePopup();
}

void KxGalleryShapesCommand::zavUpdate(IActionTarget *target)
{
    // Is -1 when the target has no answer. The loop then doesn't run and no entry is marked.
    const int drawn = askNumber(target, StateValue, -1);
    int current = -1;
    for (int i = 0; i < dataSource()->count() && drawn >= 0; ++i) {
        const auto *item = dynamic_cast<ShapeItem *>(dataSource()->element(i));
        // The search goes on after a match. A shape that stands in the recent row and in its
        // section is found twice, and the later one, in the section, gets the mark.
        if (item && item->shape == drawn)
            current = i;
    }
    dataSource()->setCurrentIndex(current);
}

HRESULT KxGalleryShapesCommand::Get(const GUID *, ULONG code, void *, void *out)
{
    // run() passes this object along as the argument, and the number is read from it here. That is
    // why the click handlers set m_shape before they call run().
    return answerNumber(code, m_shape, out);
}

void KxGalleryShapesCommand::on_indexClicked(int index)
{
    // Titles are elements, too, and count in the index. The cast gives null for them, and the
    // click then does nothing.
    const auto *item = dynamic_cast<ShapeItem *>(dataSource()->element(index));
    if (!item)
        return;
    m_shape = item->shape;
    rememberShape(m_shape);
    run(OLECMDEXECOPT_DODEFAULT, this);
}

void KxGalleryShapesCommand::on_indexDblClicked(int index)
{
    if (const auto *item = dynamic_cast<ShapeItem *>(dataSource()->element(index))) {
        m_shape = item->shape;
        run(OLECMDEXECOPT(ExecuteUntilCancelled), this);
    }
}

// --- Looks with a preview in the document

KFormatGalleryCommand::KFormatGalleryCommand(QObject *host, QObject *parent, bool text)
    : KxStylesGalleryCommand(host, parent)
    , m_preview(new KTransPreviewEx(this))
    , m_text(text)
{
    // The signal comes from inside begin(), when the step is open already, so on_doPreview() opens
    // none.
    connect(m_preview, &KTransPreview::doPreview, this, &KFormatGalleryCommand::on_doPreview);
}

void KFormatGalleryCommand::setModel(KGalleryAbstractModel *model)
{
    setDataSource(model);
    connect(model, &KGalleryAbstractModel::indexHovered, this, &KFormatGalleryCommand::on_indexHovered);
}

FormatTargetPtr KFormatGalleryCommand::target() const
{
    // Looks the selection up afresh at each call, as it may have changed in between. The result
    // can be null, so look before using it.
    return KxFormatGetter::active().target(m_text ? FormatOptionText : FormatOptionShape);
}

void KFormatGalleryCommand::update()
{
    setEnabled(isSupportedSelection() && target() && !isActiveDocumentReadOnly(KxApplication::coreApplication()));
}

/// What is typed next has no place in the undo history, so a preview couldn't take it back.
static bool isAtCaret()
{
    IKApplication *application = KxApplication::coreApplication();
    const TextTarget text = application ? selectedTexts(application->activeView()) : TextTarget();
    return text.isAlive() && text.first().caret();
}

void KFormatGalleryCommand::on_indexHovered(int index)
{
    // There is no element when the pointer left the gallery, and a title can't be selected; both
    // end the preview. Unlike KPreviewGalleryCommand this one doesn't wait: an entry is tried as
    // soon as the pointer reaches it.
    const KGalleryModelAbstractItem *item = dataSource()->element(index);
    if (item && item->isSelectable() && !(m_text && isAtCaret()))
        m_preview->beginPreviewEx(stepName(), { index });
    else
        m_preview->endPreview(false);
}

void KFormatGalleryCommand::on_doPreview(const QVariantList &arguments)
{
    const int index = arguments.value(0).toInt();
    // changeAll() works directly on the items inside the step of the preview. A click goes through
    // change() instead, which also gets the name for a step of its own.
    if (const FormatTargetPtr items = target())
        changeAll(*items, reach(), [&](FormatItem &item) { applyTo(item, index); });
}

void KFormatGalleryCommand::onIndexClicked(int index)
{
    // The preview isn't kept, even when it shows the clicked entry. It is rolled back and the
    // change made again, so change() starts from the document as it was before the pointer came.
    m_preview->endPreview(false);
    KxFormatGetter::active().change(m_text ? FormatOptionText : FormatOptionShape, stepName(), reach(),
        [&](FormatItem &item) { return applyTo(item, index), true; });
    Q_EMIT triggered();
}

// --- Shape styles

namespace {

const IKShapeStyleHelper &styleHelper()
{
    // Made at the first call and kept until the program ends, so callers must not release it. They
    // get it as const while its methods are not, hence the const_casts.
    static IKShapeStyleHelper *helper = [] {
        IKShapeStyleHelper *made = nullptr;
        _TxCreateShapeStyleHelper(&made);
        return made;
    }();
    return *helper;
}

ShapeStyle styleAt(int index)
{
    ShapeStyle style;
    // The gallery counts from 0 and the helper from 1: entry 0 is style 1. markCurrent() goes the
    // other way and takes 1 off.
    const_cast<IKShapeStyleHelper &>(styleHelper()).GetStyle(index + 1, &style);
    return style;
}

/// A letter in the look of a style.
class StyleItem : public KGalleryModelAbstractItem {
public:
    StyleItem(KGalleryAbstractModel *model, const ShapeStyle &style, IThemeAgent *theme)
        : KGalleryModelAbstractItem(model)
        , m_font(style.fontReference().color())
    {
        setHSpace(px(3));
        setVSpace(px(3));
        // A style names strengths, and the looks for them come from the theme. A missing fill or
        // line counts as 1 and a missing effect as 0. Strength 0 means none and isn't looked up in
        // the theme.
        const int fill = int(style.fillIndex().value_or(1)), line = int(style.lineIndex().value_or(1)), effect = int(style.effectsIndex().value_or(0));
        m_sample.shape = ShapeRoundRect;
        m_sample.fill = theme && fill ? theme->fillAt(fill) : plainFill(fill);
        m_sample.line = theme && line ? theme->lineAt(line) : plainLine(line);
        m_sample.effects = theme && effect ? theme->effectAt(effect) : EffectList();
        // Looks from a theme and the plain ones below hold a placeholder for the colour, so one
        // look serves styles of different colours. The style's own colour takes its place here,
        // which has to happen after the look was chosen.
        Imp_Helper::_replaceFillPhColor(m_sample.fill, style.fillRefColor());
        // A copy: the colour is replaced in it, and the line only has it after setFill().
        Fill stroke = m_sample.line.fill();
        Imp_Helper::_replaceFillPhColor(stroke, style.lineRefColor());
        m_sample.line.setFill(stroke);
        Imp_Helper::_replaceEffectPhColor(m_sample.effects, style.effectsRefColor());
    }
    QSize sizeHint(ViewType) const override { return QSize(px(46), px(34)); }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        const QRect box = inner(rect, 4);
        // Lines and effects are painted at 0.7 of the usual scale, as they would be too heavy in
        // so small a cell.
        m_sample.paint(painter, box, 0.7 * KQIVStyle::dpi());
        QFont font = QFont(QStringLiteral("Liberation Sans"));
        font.setPixelSize(px(12));
        painter->setFont(font);
        painter->setPen(m_font.toRgb(activeColorScheme()));
        painter->drawText(box, Qt::AlignCenter, QStringLiteral("Abc"));
    }

private:
    // Without a document: the strengths of the usual theme.
    static Fill plainFill(int strength)
    {
        if (!strength)
            return Fill::No;
        // Uses the placeholder as a theme does, so the constructor can treat both alike.
        Fill fill { Color(Color::PlaceholderColor) };
        if (strength == 1)
            return fill;
        Color light(Color::PlaceholderColor);
        // Strength 2 begins at a tint of 0.5 and a higher one at 0.85. Both run down to the full
        // colour, as 90 degrees point to the bottom.
        light.addTransform(Color::Tint, strength == 2 ? 0.5 : 0.85);
        fill = Fill(FillGradient);
        fill.setStops({ { light, 0 }, { Color(Color::PlaceholderColor), 1 } });
        fill.setLinearAngle(PositiveFixedAngle::fromDegree(90));
        return fill;
    }
    static Outline plainLine(int strength)
    {
        Outline line;
        // Half a point for each strength: 1 gives 0.5 points and 3 gives 1.5. Strength 0 gives no
        // width, and the next line gives it no fill either.
        line.setWidth(strength * 0.5 * EmuPerPoint);
        line.setFill(strength ? Fill(Color(Color::PlaceholderColor)) : Fill::No);
        return line;
    }
    KShapeSample m_sample;
    Color m_font;
};

class StylesModel : public KGalleryAbstractModel {
public:
    explicit StylesModel(QObject *parent)
        : KGalleryAbstractModel(nullptr, parent)
    {
        setColumns(7);
    }
    bool prepareItems() override
    {
        clear();
        const FormatTargetPtr items = KxFormatGetter::active().target(FormatOptionShape);
        // The first selected item decides whose theme is shown. When nothing is selected there is
        // no host and no theme, and the entries fall back on the plain looks.
        const AbstractShape *host = firstOf(items.get(), FormatReach::AsSelected, [](FormatItem &item) { return item.host(); });
        IThemeAgent *theme = host ? host->themeAgent() : nullptr;
        for (int i = 0; i < IKShapeStyleHelper::Count; ++i)
            addElement(new StyleItem(this, styleAt(i), theme));
        return true;
    }
};

}

KxShapeStylesCommand::KxShapeStylesCommand(QObject *host, QObject *parent)
    : KFormatGalleryCommand(host, parent, false)
{
    setModel(new StylesModel(this));
}

void KxShapeStylesCommand::update()
{
    KFormatGalleryCommand::update();
    markCurrent();
}

void KxShapeStylesCommand::beforePopup()
{
    dataSource()->setDirty(); // the theme may be another one
    KFormatGalleryCommand::beforePopup();
    // setDirty() only notes that the entries are old. They are fetched before markCurrent(), so
    // that the mark is set on the new ones.
    dataSource()->fetchItems();
    markCurrent();
}

void KxShapeStylesCommand::markCurrent()
{
    const AbstractShape *first = firstOf(target().get(), reach(), [](FormatItem &item) { return item.shape(); });
    // Without a shape nothing is marked: -1 is no entry.
    dataSource()->setCurrentIndex(first ? const_cast<IKShapeStyleHelper &>(styleHelper()).GetNumber(first->style()) - 1 : -1);
}

void KxShapeStylesCommand::applyTo(FormatItem &item, int index)
{
    item.setStyle(styleAt(index));
    // A style brings a colour for the font as well, so the marked words are gone through after it
    // is set, from 0 to the end of the text. An item without a shape, a frame or any text needs
    // none of this.
    const AbstractTextFrame *frame = item.shape() ? item.shape()->textFrame() : nullptr;
    if (auto *text = frame && frame->hasText() ? dynamic_cast<KTextStreamBase *>(frame->textstream()) : nullptr)
        txKeepMarkedSeen(text, { 0, text->GetLength() });
}

KxEffectGalleryCommand::KxEffectGalleryCommand(QObject *host, QObject *parent)
    : KFormatGalleryCommand(host, parent, false)
{
}

void KxEffectGalleryCommand::setEffect(const QString &effect)
{
    static const QHash<QString, KEffectKind> kinds { { QStringLiteral("shadow"), ShadowEffects }, { QStringLiteral("reflection"), ReflectionEffects },
        { QStringLiteral("glow"), GlowEffects }, { QStringLiteral("softEdges"), SoftEdgeEffects } };
    m_effect = effect;
    const bool ofText = effect.startsWith(QLatin1String("text "));
    setTextual(ofText);
    // Takes the last word as the kind: "text glow" and "glow" both give GlowEffects, and the
    // prefix alone decides whether letters or shapes are meant. A name that isn't in the table
    // gives the kind with the value 0.
    m_presets = effectPresets(kinds.value(effect.section(QLatin1Char(' '), -1)));
    auto *model = new KGalleryAbstractModel(nullptr, this);
    // The presets stay in m_presets, since applyTo() and beforePopup() use an entry's index as the
    // index of its preset.
    addEffectItems(model, m_presets, ofText);
    setModel(model);
}

void KxEffectGalleryCommand::beforePopup()
{
    KFormatGalleryCommand::beforePopup();
    const FormatTargetPtr items = target();
    const EffectList effects = firstOf(items.get(), reach(), [](FormatItem &item) { return item.effects(); });
    // Without items effects is only a default value and says nothing about a selection, so no
    // preset may be marked by it.
    if (dataSource())
        dataSource()->setCurrentIndex(items ? presetOf(m_presets, effects) : -1);
}

void KxEffectGalleryCommand::applyTo(FormatItem &item, int index)
{
    // A preset can come without a function; choosing it then leaves the item as it is, like an
    // index outside the list.
    if (index < 0 || index >= int(m_presets.size()) || !m_presets[size_t(index)].apply)
        return;
    // The preset works on the effects that the item has already, not on an empty list, so other
    // kinds of effects can stay beside the new one.
    EffectList effects = item.effects();
    m_presets[size_t(index)].apply(effects);
    item.setEffects(effects);
}

// --- Looks of letters

const QVector<KxWordArtStylesCommand::Style> &KxWordArtStylesCommand::styles()
{
    static const QVector<Style> all = [] {
        QVector<Style> styles;
        const auto shadow = [](double distance, double opacity, const Color &color) {
            OuterShadowEffect effect;
            effect.color = color;
            // Has to follow the line above, which would overwrite the opacity with that of the
            // given colour.
            effect.color.setOpacity(opacity);
            effect.distance = distance * EmuPerPoint;
            effect.direction.setDegree(45);
            // A near shadow is soft and a far one sharp: a distance of 1.5 gets a blur of 3
            // points, one of 2.5 gets none.
            effect.blurRadius = distance > 2 ? 0 : 3 * EmuPerPoint;
            effect.alignment = AlignTopLeft;
            EffectList effects;
            effects.setOuterShadow(effect);
            return effects;
        };
        const auto stroke = [](const Color &color, double width) {
            Outline line;
            line.setWidth(width * EmuPerPoint);
            line.setFill(Fill(color));
            return line;
        };
        const auto gradient = [](Color::SchemeColor scheme) {
            Color light(scheme), dark(scheme);
            // Brightness runs from -1, black, to 1, white. The gradient so starts half way to
            // white, has the colour itself in the middle and ends a quarter of the way to black.
            KGradientStopProxy::putBrightness(light, 0.5);
            KGradientStopProxy::putBrightness(dark, -0.25);
            Fill fill(FillGradient);
            fill.setStops({ { light, 0 }, { Color(scheme), 0.5 }, { dark, 1 } });
            fill.setLinearAngle(PositiveFixedAngle::fromDegree(90));
            return fill;
        };
        const Color white(Color::Background1), black(Color::Text1);
        // Five colours with four styles each make 20. The model has four columns, so a row holds
        // one colour. Index 6 is the doubled style of Accent1: 4 to 7 are its row, and 6 is the
        // third there. A style put in between moves the index of those behind it.
        for (const Color::SchemeColor accent : { Color::Text1, Color::Accent1, Color::Accent2, Color::Accent4, Color::Accent6 }) {
            const Color own(accent);
            styles.append({ Fill(own), Outline(), shadow(1.5, 0.4, black) }); // plain with a soft shadow
            styles.append({ Fill(white), stroke(own, 1), {} }); // hollow
            // The white line parts the letter from a sharp, opaque shadow in the same colour,
            // which makes it look like two letters.
            styles.append({ Fill(own), stroke(white, 0.75), shadow(2.5, 1, own) }); // doubled
            styles.append({ gradient(accent), Outline(), {} });
        }
        return styles;
    }();
    return all;
}

namespace {

class KGalleryStyleTextItem : public KGalleryModelAbstractItem {
public:
    KGalleryStyleTextItem(KGalleryAbstractModel *model, const KxWordArtStylesCommand::Style &style)
        : KGalleryModelAbstractItem(model)
        , m_style(style)
    {
        setHSpace(px(3));
        setVSpace(px(3));
    }
    QSize sizeHint(ViewType type) const override { return type.number == ViewType::Inline ? QSize(px(46), px(34)) : QSize(px(48), px(48)); }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        QFont font = QFont(QStringLiteral("Liberation Sans"));
        // Three quarters of the cell, in whole pixels: a height of 48 gives 36, one of 34 gives
        // 25.
        font.setPixelSize(rect.height() * 3 / 4);
        font.setBold(true);
        QPainterPath letter;
        letter.addText(0, 0, font, QStringLiteral("A"));
        // addText() puts the base line at the origin. The letter is moved by the middle of its
        // outline, since the box of the font has room below that an "A" doesn't use.
        letter.translate(QRectF(rect).center() - letter.boundingRect().center());
        painter->setRenderHint(QPainter::Antialiasing);
        const SchemeColorInterpreter scheme = activeColorScheme();
        // The window may be light where the slides are dark.
        KDrawHelper::drawBackGroundPlus(painter, rect, Color(Color::Background1).toRgb(scheme), QColor(), px(3));
        // Painted first, so that the letter covers it. It moves as far right as down, which suits
        // the 45 degrees in styles(): 1.5 points make 1.05 times dpi() each way. The sample leaves
        // the blur out.
        if (const OuterShadowEffect *shadow = m_style.effects.getOuterShadow()) {
            const double way = shadow->distance / EmuPerPoint * KQIVStyle::dpi() * 0.7;
            painter->fillPath(letter.translated(way, way), shadow->color.toRgb(scheme));
        }
        QBrush brush(m_style.fill.color().toRgb(scheme));
        if (m_style.fill.type() == FillGradient) {
            // Runs from the top to the bottom of the letter, not of the cell, so the first and the
            // last colour both show.
            QLinearGradient gradient(letter.boundingRect().topLeft(), letter.boundingRect().bottomLeft());
            for (const GradientStop &stop : m_style.fill.stops())
                gradient.setColorAt(stop.pos, stop.color.toRgb(scheme));
            brush = gradient;
        }
        const bool line = m_style.line.fill().type() != FillNone;
        painter->setPen(line ? QPen(m_style.line.fill().color().toRgb(scheme), m_style.line.width() / EmuPerPoint * KQIVStyle::dpi()) : QPen(Qt::NoPen));
        painter->setBrush(brush);
        painter->drawPath(letter);
    }

private:
    KxWordArtStylesCommand::Style m_style;
};

/// As people choose them, alike ones side by side. Plain text is what no warp gives.
constexpr int Warps[] = { 0,
    TextArchUp, TextArchDown, TextCircle, TextButton,
    TextArchUpPour, TextArchDownPour, TextCirclePour, TextButtonPour,
    TextWave1, TextWave2, TextDoubleWave1, TextWave4,
    TextCurveUp, TextCurveDown, TextCanUp, TextCanDown,
    TextInflate, TextDeflate, TextInflateBottom, TextDeflateBottom,
    TextInflateTop, TextDeflateTop, TextDeflateInflate, TextDeflateInflateDeflate,
    TextFadeRight, TextFadeLeft, TextFadeUp, TextFadeDown,
    TextSlantUp, TextSlantDown, TextCascadeUp, TextCascadeDown,
    TextTriangle, TextTriangleInverted, TextChevron, TextChevronInverted,
    TextStop, TextRingInside, TextRingOutside,
};
// The table has 40 entries, 39 warps and the 0 in front. The build stops when that no longer fits
// the range of the enumeration, so a new warp there can't be forgotten here.
static_assert(std::size(Warps) == TextNoShape - TextArchDown);

class WarpItem : public KGalleryModelAbstractItem {
public:
    WarpItem(KGalleryAbstractModel *model, int warp)
        : KGalleryModelAbstractItem(model)
        , m_warp(warp)
    {
        setHSpace(px(4));
        setVSpace(px(4));
    }
    QSize sizeHint(ViewType) const override { return QSize(px(56), px(44)); }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        // Bent once, at the first painting, and kept, so the size of the first cell counts. A cell
        // of 56 by 44 leaves 44 by 30, and moving by 6 and 7, half of what was taken off, puts the
        // path in the middle.
        if (m_path.isEmpty())
            m_path = bent(QSizeF(rect.size()) - QSizeF(px(12), px(14)));
        painter->save();
        painter->setRenderHint(QPainter::Antialiasing);
        painter->translate(rect.left() + px(6), rect.top() + px(7));
        painter->fillPath(m_path, KAppSkin::instance()->colors().text);
        painter->restore();
    }

private:
    QPainterPath bent(const QSizeF &area) const
    {
        const TextWarp warp(Geometry2D(PresetShapeType(m_warp)), area);
        QFont font = QFont(QStringLiteral("Liberation Sans"));
        font.setPixelSize(40);
        if (warp.followsPath())
            font.setLetterSpacing(QFont::PercentageSpacing, 135); // or they meet on the inner side
        QPainterPath path;
        // A warp can have several bands. Each gets its own text, and the results are joined in one
        // path.
        for (int band = 0; band < warp.bandCount(); ++band) {
            QPainterPath text;
            if (warp.followsPath()) {
                // As many letters as show the way.
                const double scale = px(11) / 40.0, length = warp.guideLength(band);
                QString letters = QStringLiteral("abcdefghijklmnopqrstuvwxyz");
                // Letters are measured at size 40 and shown at 11: a row 300 wide takes 300 * 11 /
                // 40 = 82.5. Letters go from the end until the row fits the guide, but three
                // remain even on a very short one.
                while (letters.size() > 3 && QFontMetricsF(font).horizontalAdvance(letters) * scale > length)
                    letters.chop(1);
                text.addText(0, 0, font, letters);
                text = QTransform::fromScale(scale, scale).map(text);
                // The rectangle is what gets laid along the guide. It is as long as the guide and
                // has the text in its middle, so a row that is shorter stays centred. Its lower
                // edge is the base line.
                path.addPath(warp.map(text, QRectF(text.boundingRect().center().x() - length / 2, -px(11), length, px(11)), band));
                continue;
            }
            text.addText(0, 0, font, QStringLiteral("abcde"));
            // Here the bounds of the text are the rectangle, so five letters fill the form however
            // wide they are.
            path.addPath(warp.map(text, text.boundingRect(), band));
        }
        // Bent letters can overlap. With the usual odd-even rule the common parts would be holes.
        path.setFillRule(Qt::WindingFill);
        return path;
    }
    int m_warp;
    QPainterPath m_path;
};

}

KxWordArtStylesCommand::KxWordArtStylesCommand(QObject *host, QObject *parent)
    : KFormatGalleryCommand(host, parent, true)
{
    auto *model = new KGalleryAbstractModel(nullptr, this);
    model->setColumns(4);
    for (const Style &style : styles())
        model->addElement(new KGalleryStyleTextItem(model, style));
    // The entries were added by hand, so the model is told that nothing is left to prepare.
    model->setDirty(false);
    setModel(model);
}

void KxWordArtInsertCommand::onIndexClicked(int index)
{
    changeInStep(KxApplication::coreApplication(), tr("Insert WordArt"), [&] {
        // Inserting lies in the same step as the style, so one undo takes both back. target() has
        // to be asked after run(): before it, the selection is still the old one. The step is
        // open, so changeAll() is enough.
        run(OLECMDEXECOPT_DODEFAULT, this); // the new text is selected then
        if (const FormatTargetPtr made = target())
            changeAll(*made, reach(), [&](FormatItem &item) { applyTo(item, index); });
    });
}

void KxWordArtStylesCommand::applyTo(FormatItem &item, int index)
{
    const Style style = styles().value(index);
    item.setFill(style.fill);
    // A style without a line must take away the line of an earlier one. Its null outline is
    // replaced by one with no fill: entry 0 chosen after entry 1 so removes the line of the hollow
    // letters. The effects below are treated alike.
    item.setLine(style.line.isNull() ? [] { Outline none; none.setFill(Fill::No); return none; }() : style.line);
    item.setEffects(style.effects.isNull() ? EffectList::defaultEffect() : style.effects);
}

void KxWordArtStylesCommand::applyWordArtStyle(int index)
{
    // Named with its class: a virtual call would come to onIndexClicked() below, which calls this
    // method again, without end.
    KFormatGalleryCommand::onIndexClicked(index);
}

void KxWordArtStylesCommand::onIndexClicked(int index)
{
    applyWordArtStyle(index);
}

KGalleryModelAbstractItem *createWarpItem(KGalleryAbstractModel *model, int warp)
{
    // WarpItem can't be named outside its namespace here, so this hands one out as the common
    // base.
    return new WarpItem(model, warp);
}

void addWarpItems(KGalleryAbstractModel *model)
{
    model->setColumns(4);
    model->addElement(new KGalleryModelButtonItem(KFontTransformCommand::tr("No Transform"), model));
    // Starts at 1, as the button is entry 0. An index in the model is so the same as one in Warps,
    // which warpAt() and indexOfWarp() count on.
    for (int index = 1; index < int(std::size(Warps)); ++index)
        model->addElement(createWarpItem(model, warpAt(index)));
    model->setDirty(false);
}

int warpAt(int index)
{
    // Index 0 and one outside the table both give 0, which setWarp() takes as no warp.
    return index > 0 && index < int(std::size(Warps)) ? Warps[index] : 0;
}

int indexOfWarp(int warp)
{
    // Skips the 0 in front. A warp that isn't in the table, 0 included, is reported as entry 0 and
    // shown as "No Transform".
    const auto found = std::find(std::begin(Warps) + 1, std::end(Warps), warp);
    return found == std::end(Warps) ? 0 : int(found - std::begin(Warps));
}

void setWarp(FormatItem &item, int warp)
{
    changeTextBox(item, [warp](AbstractTextFrameProperty &frame) {
        // Takes the warp off the frame for 0, instead of setting a preset with that number.
        if (warp)
            frame.setPresetTextGeometry(PresetShapeType(warp));
        else
            frame.resetTxWarpGeometry();
    });
}

KFontTransformCommand::KFontTransformCommand(QObject *host, QObject *parent)
    : KGalleryFontEffectCommand(host, parent, true)
{
    auto *model = new KGalleryAbstractModel(nullptr, this);
    addWarpItems(model);
    setModel(model);
}

void KFontTransformCommand::onIndexClicked(int index)
{
    // The warp is set first, while the text is still being edited and selected; only then is
    // editing ended.
    KGalleryFontEffectCommand::onIndexClicked(index);
    // While it is edited text stands straight: nobody would see what was chosen.
    IKApplication *application = KxApplication::coreApplication();
    const TextTarget text = application ? selectedTexts(application->activeView()) : TextTarget();
    // There may be no living text, no visual or a control of another kind. Nothing is being edited
    // then, and nothing has to be left.
    AbstractTextframeVisual *visual = text.isAlive() ? text.frame()->textVisual() : nullptr;
    auto *edited = visual ? dynamic_cast<TextFrameControl *>(visual->getLayerControl()) : nullptr;
    if (edited && edited->getTextEditFilter())
        edited->getTextEditFilter()->leaveFilter(1, nullptr, nullptr);
}

void KFontTransformCommand::applyTo(FormatItem &item, int index)
{
    setWarp(item, warpAt(index));
}
