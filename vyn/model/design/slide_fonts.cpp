/*
 * Fits texts, diagrams and charts of slides to another theme or design. Callers note the state
 * before the change, in a ThemeLook, TextRooms or SlideLooks, and hand it back or call keep() or
 * follow() after it, so that only what differs is worked on. Whatever measures texts here holds a
 * VisualsForNow of the slide's layer meanwhile. Long work rests between slides or diagrams through
 * Budget, and a living TriedTheme narrows it to the slides it names and lets it end early.
 */
#include "vyn/model/design/slide_fonts.h"

#include "core/base/budget.h"
#include "core/base/units.h"
#include "core/chart/chart_layer.h"
#include "core/drawing/connector.h"
#include "core/drawing/group_shape.h"
#include "core/drawing/shape_place.h"
#include "core/drawing/theme.h"
#include "core/layer/visuals_for_now.h"
#include "core/smartart/diagram.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_ids.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/release_placeholder.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_order.h"
#include "vyn/model/slides/slide_resize.h"

#include <QLineF>

#include <algorithm>
#include <functional>

using drawing::GroupShape;

// The Latin typeface of the minor font; empty when the page has no theme or no font scheme, so two
// such pages count as having the same font.
QString bodyFont(ISlideBase *page)
{
    const drawing::ThemeFontScheme *fonts = page->getThemeAgent() ? page->getThemeAgent()->fontScheme() : nullptr;
    return fonts ? fonts->minorFont().latinFont().typeface : QString();
}

// Set while a TriedTheme lives, and seen by its own thread alone. There is room for one at a time:
// the end of a second one would clear it for the first as well.
static thread_local const TriedTheme *s_tried = nullptr;
/// Texts stay as large as they are then, but of what people choose no diagram is left out.
static bool isTriedLongEnough() { return s_tried && MomentToFit::isOver(); }

static void fitContent(drawing::AbstractShape *shape)
{
    // A shape without graphic data gives null here, too, and is fitted as plain text.
    if (auto *content = dynamic_cast<ILetteredContent *>(shape->getGraphicData()))
        content->fitLetters();
    else
        fitText(shape);
}

void followFont(drawing::AbstractShape *shape, const QString &before, const QString &now)
{
    // Other programs measure letters a little otherwise. What they found stays as long as it would do here, too.
    constexpr double Alike = 0.1;
    auto *group = dynamic_cast<GroupShape *>(shape);
    // Asked again for each child of a group, so a trial whose time is over stops between two
    // shapes, not just between slides.
    if (before == now || isTriedLongEnough())
        return;
    if (!group)
        return fitContent(shape);
    if (!group->hasSmartArt()) {
        for (int i = 0; i < group->childCount(); ++i)
            followFont(group->childAt(i), before, now);
        return;
    }
    drawing::smartart::Diagram diagram(group);
    // A diagram is laid out anew when its letters are as the old font would have them, or when
    // they are more than a tenth off from what the new font gives. Sizes that suit neither our
    // measure of the old font nor miss the new one by much are left alone.
    if (diagram.isUnderstood() && (diagram.hasLettersFor(before) || !diagram.hasLettersFor(now, Alike)))
        diagram.apply();
}

void fitPlaceholders(ISlideBase *slide)
{
    const VisualsForNow measured(slide->getSlideLayer());
    for (VynIndividualShape *shape : slidePlaceholders(slide)) {
        fitContent(shape);
        // After the fit, so that connectors meet the shape as the fit has left it.
        KConnectHelper2::UpdateAllConnections(shape);
    }
}

// keepRoomOfLines() writes these and leaveTextFit() looks for the same ones, so both have to go by
// one list.
constexpr uint32_t kRoomOfLines[] = { Pap::LineSpacing, Pap::SpaceBefore, Pap::SpaceAfter };

/// The room between lines stays as large as the design makes it now. Letters follow the next design, as those of other slides do.
static void keepRoomOfLines(KTextStreamBase *text)
{
    TxBeanGCPRange run;
    for (int i = 0; i < text->GetParaCount(); ++i) {
        zbase::tv_stdptr<KTextParaBase> para;
        if (FAILED(text->GetCurTextPara(i, para.put(), &run)))
            break;
        zav::KPropertyBagRef room(getDefaultParaPropTable());
        // GetPropA() also gives values that come from the design. Setting them on the paragraph
        // makes them its own, so another design no longer changes them.
        for (const uint32_t id : kRoomOfLines)
            room.set(id, para->GetPropA(id, nullptr, nullptr));
        text->SetParaProp(run, room.get(), TxMerge, 0, 0);
    }
}

/// The design in which a text ran over its place may be there again: then it follows that. All its lines say how much room is
/// between them, as keepRoomOfLines() left them.
static void leaveTextFit(VynIndividualShape *shape)
{
    constexpr int Unsaid = 1; // a bit of the usual room, which files don't keep
    const VynIndividualShape *place = shape->follow();
    drawing::AbstractTextFrame *frame = place && place->textFrame() ? shape->textFrame() : nullptr;
    const bool mayBeKept = frame && frame->hasText() && frame->testAutoFit() && frame->autoFit() == drawing::TextAutoFit::None;
    // Both the text and the placeholder it follows must say None, so that dropping the text's own
    // setting leaves its fit as it is.
    auto *text = mayBeKept && place->textFrame()->autoFit() == drawing::TextAutoFit::None ? dynamic_cast<KTextStreamBase *>(frame->textstream()) : nullptr;
    std::vector<std::pair<TxBeanGCPRange, zav::KPropertyBagRef>> roomsOfDesign;
    // This loop gathers what to remove, and the text is written to after it. One paragraph that
    // inherits one of the three values ends it all, as keepRoomOfLines() would have set every one
    // of them.
    for (int i = 0; text && i < text->GetParaCount(); ++i) {
        zbase::tv_stdptr<KTextParaBase> para;
        TxBeanGCPRange run;
        if (FAILED(text->GetCurTextPara(i, para.put(), &run)))
            return;
        zav::KPropertyBagRef room(getDefaultParaPropTable());
        for (const uint32_t id : kRoomOfLines) {
            int isInherited = 0;
            const int own = int(para->GetPropA(id, &isInherited, nullptr));
            if (isInherited)
                return;
            // Without its own value the paragraph tells what the design gives, which is then
            // compared with the own one.
            para->ClearProp(id);
            // Setting the lowest bit on both sides makes 240 and 241 equal, while 240 and 242
            // still differ. An own value that really differs from the design isn't listed and
            // stays.
            if ((own | Unsaid) == (int(para->GetPropA(id, nullptr, nullptr)) | Unsaid))
                room.set(id, 0);
        }
        roomsOfDesign.emplace_back(run, room);
    }
    if (!text)
        return;
    frame->resetAutoFit();
    // TxRemoveIds goes by the ids in the bag, so the zeros set above aren't written as values.
    for (const auto &[run, room] : roomsOfDesign)
        text->SetParaProp(run, room.get(), TxRemoveIds, 0, 0);
}

// Belongs before the change of design: a text that already runs over its placeholder, but not off
// the page, is fixed in that state. Otherwise a design that shrinks texts would make its letters
// smaller.
void keepTextFit(ISlideBase *slide)
{
    constexpr double Clearly = 1.05;
    const QRectF page(QPointF(), slideSize(slide->getPresentation()));
    const VisualsForNow measured(slide->getSlideLayer());
    for (VynIndividualShape *shape : slidePlaceholders(slide)) {
        drawing::AbstractTextFrame *text = shape->textFrame();
        auto *visual = text && text->autoFit() == drawing::TextAutoFit::None ? upToDateText(shape) : nullptr;
        // In twips, as the page is, while the place is in EMU. Without a visual it stays empty,
        // and its height of 0 makes the shape be skipped below.
        const QRectF words = visual ? visual->calcTransFromCurrent2Root().mapRect(visual->calcTextRegion(nullptr, true, 0)) : QRectF();
        const QRectF place = drawing::parentToPage(*shape).mapRect(drawing::placeOf(*shape));
        // A twentieth is let pass, since measures differ by a little: in a place of 1,000,000 EMU,
        // words up to 1,050,000 don't count as running over.
        if (words.height() * EmuPerTwip <= Clearly * place.height() || !page.contains(words))
            continue;
        // It is None already, perhaps through the design; written here, it becomes the text's own
        // setting and outlasts that design.
        text->setAutoFit(drawing::TextAutoFit::None);
        keepRoomOfLines(dynamic_cast<KTextStreamBase *>(text->textstream()));
    }
}

ThemeLook themeLook(ISlideBase *page)
{
    const drawing::ThemeColorScheme *colors = page->getThemeAgent() ? page->getThemeAgent()->colorScheme() : nullptr;
    const VynIndividualShape *title = GetPlaceholderShape(page, PlaceholderTitle);
    // The size is read from the placeholder that the title follows, so it is the usual one of the
    // design, whatever the words of the slide have themselves. It stays 0 when there is no such
    // title.
    VynIndividualShape *followed = title ? title->follow() : nullptr;
    KTextStreamBase *text = followed && followed->textFrame() ? dynamic_cast<KTextStreamBase *>(followed->textFrame()->textstream()) : nullptr;
    zbase::tv_stdptr<KTextFontBase> font;
    int titleSize = 0;
    if (text && SUCCEEDED(text->GetCurTextFont(0, font.put(), nullptr)))
        font->GetSize(&titleSize);
    return { bodyFont(page), colors ? *colors : drawing::ThemeColorScheme(), titleSize };
}

/// Some words of a title have nearly the usual size, but their own. They would stand out where the usual one is another.
static void evenTitle(ISlideBase *slide, int sizeBefore)
{
    constexpr double Alike = 0.15;
    VynIndividualShape *title = GetPlaceholderShape(slide, PlaceholderTitle);
    auto *text = title && title->textFrame() && title->textFrame()->hasText() ? dynamic_cast<KTextStreamBase *>(title->textFrame()->textstream()) : nullptr;
    bool hasUsual = false, hasOwn = false;
    TxBeanGCPRange run;
    // Goes from run to run and leaves out the last position, the end of the text. A run without
    // length would keep it at the same place forever, hence the return below.
    for (int at = 0; text && at < text->GetLength() - 1; at = run.end()) {
        zbase::tv_stdptr<KTextFontBase> font;
        int isInherited = 0, size = 0;
        if (FAILED(text->GetCurTextFont(text->LocateSpanGCP(at), font.put(), &run)) || !run.length)
            return;
        font->GetPropA(Chp::FontSize, &isInherited);
        font->GetSize(&size);
        // One clearly different size is taken as meant, and the whole title stays as it is. With a
        // usual size of 40 the limit is 6: 36 is near enough, 32 isn't.
        if (!isInherited && std::abs(size - sizeBefore) > Alike * sizeBefore)
            return;
        (isInherited ? hasUsual : hasOwn) = true;
    }
    // A title wholly in its own size is even already, and one wholly in the usual size has nothing
    // to remove.
    if (!hasUsual || !hasOwn)
        return;
    zav::KPropertyBagRef size(getDefaultTextPropTable());
    size.set(Chp::FontSize, 0);
    text->SetTextProp({ 0, text->GetLength() }, size.get(), TxRemoveIds, 0, 0, nullptr);
}

/// For work that is seen whole or not at all: diagrams would rest with half of their shapes.
static bool goOn() { return true; }

/// Diagrams may have colours between those of the theme, and words that can be read on them: both are found anew.
static void recolorDiagrams(ISlideBase *slide, const drawing::ThemeColorScheme &before)
{
    std::vector<GroupShape *> diagrams;
    // Gathered first, so that the walk through the tree is over before diagrams are laid out in
    // it.
    visitShapes(slide->getShapeTree(), [&diagrams](drawing::AbstractShape *shape) {
        if (auto *group = dynamic_cast<GroupShape *>(shape); group && group->hasSmartArt() && drawing::smartart::isColoredByTheme(*group))
            diagrams.push_back(group);
    });
    if (diagrams.empty())
        return;
    const VisualsForNow measured(slide->getSlideLayer());
    for (GroupShape *group : diagrams) {
        // The rest comes between two diagrams, before goOn takes over for the next one. Stopping
        // here leaves the remaining diagrams in their old colours.
        Budget::rest();
        if (isTriedLongEnough() || !Budget::take(1))
            return;
        const Budget::Rests whole(goOn);
        drawing::smartart::Diagram(group).apply(&before);
    }
}

void takePageTheme(drawing::AbstractShape *shape)
{
    const auto take = [](drawing::AbstractShape *each) {
        if (chart::KCTChartLayer *chart = chart::chartOf(each))
            chart->followPage();
    };
    take(shape);
    visitShapes(dynamic_cast<GroupShape *>(shape), take);
}

// Has to run once the slide has its new theme, since it reads the present look and compares. Fonts
// and colours are handled apart, so a change of one doesn't cost the work for the other.
static void followTheme(ISlideBase *slide, const ThemeLook &before)
{
    const ThemeLook now = themeLook(slide);
    if (now.font != before.font) {
        const Budget::Rests whole(goOn);
        const VisualsForNow measured(slide->getSlideLayer());
        followFont(slide->getShapeTree(), before.font, now.font);
    }
    if (now.colors == before.colors)
        return;
    recolorDiagrams(slide, before.colors);
    takePageTheme(slide->getShapeTree());
}

void followDesign(ISlideBase *slide, const ThemeLook &before)
{
    // The look and the fit that come from the design are settled for all placeholders first,
    // because the fitting below measures with them.
    for (VynIndividualShape *shape : slidePlaceholders(slide)) {
        takeLookOfPrompt(shape);
        leaveTextFit(shape);
    }
    if (themeLook(slide).titleSize != before.titleSize)
        evenTitle(slide, before.titleSize);
    // With another font followTheme() fits every shape anyway, so the placeholders are fitted here
    // just when it won't.
    if (bodyFont(slide) == before.font)
        fitPlaceholders(slide);
    followTheme(slide, before);
}

static QRectF boxOf(const drawing::AbstractShape *shape) { return drawing::ownToPage(*shape).mapRect(QRectF(QPointF(), drawing::placeOf(*shape).size())); }

/// EMU on the page.
static double heightOfWords(drawing::AbstractShape *shape)
{
    drawing::AbstractTextframeVisual *visual = upToDateText(shape);
    return visual ? visual->calcTextRegion(nullptr, true, 0).height() * EmuPerTwip : 0;
}

/// Once they are measured.
static bool areWordsOnPage(drawing::AbstractShape *shape, ISlideBase *slide)
{
    drawing::AbstractTextframeVisual *visual = shape->textFrame()->textVisual();
    const QRectF page(QPointF(), slideSize(slide->getPresentation()));
    const QRectF words = visual ? visual->calcTransFromCurrent2Root().mapRect(visual->calcTextRegion(nullptr, true, 0)) : QRectF();
    return words.isEmpty() || page.contains(words);
}

namespace {

/// Of all that is seen on a slide.
class Boxes {
public:
    explicit Boxes(ISlideBase *slide)
        : m_page(QPointF(), slideSize(slide->getPresentation()) * EmuPerTwip)
    {
        // Groups are left out because their children stand for them, and empty placeholders
        // because they aren't seen.
        visitShapes(slide->getShapeTree(), [this](drawing::AbstractShape *shape) {
            if (!shape->isGroupShape() && (!shape->isPlaceholder() || hasContent(shape)))
                m_boxes.emplace_back(shape, boxOf(shape));
        });
    }
    /// In ascending order. Null: what lies beside the slide.
    std::vector<const drawing::AbstractShape *> touchedBy(const drawing::AbstractShape *shape) const
    {
        const QRectF own = boxOf(shape);
        std::vector<const drawing::AbstractShape *> touched;
        if (!m_page.contains(own))
            touched.push_back(nullptr);
        for (const auto &[other, box] : m_boxes) {
            if (other != shape && box.intersects(own))
                touched.push_back(other);
        }
        // keep() needs this order for std::includes() and looks for the null at the front.
        // std::less orders pointers to unrelated objects, which a plain < doesn't promise.
        std::sort(touched.begin(), touched.end(), std::less<>());
        return touched;
    }
    // Called once a shape has been fitted, so that those checked after it are compared with its
    // new box.
    void follow(const drawing::AbstractShape *shape)
    {
        const auto own = std::find_if(m_boxes.begin(), m_boxes.end(), [shape](const auto &each) { return each.first == shape; });
        if (own != m_boxes.end())
            own->second = boxOf(shape);
    }

private:
    const QRectF m_page;
    std::vector<std::pair<const drawing::AbstractShape *, QRectF>> m_boxes;
};

}

TextRooms::TextRooms(ISlideBase *slide)
    : m_slide(slide)
{
    const VisualsForNow measured(slide->getSlideLayer());
    constexpr int MostGrowing = 500; // a plan of seats has fewer
    const Boxes boxes(slide);
    int growing = 0;
    visitShapes(slide->getShapeTree(), [&](drawing::AbstractShape *shape) {
        const auto *group = dynamic_cast<const GroupShape *>(shape->parentGroup());
        // Tables and the shapes inside diagrams are left out here.
        const drawing::AbstractTextFrame *text = shape->hasTable() || (group && group->hasSmartArt()) ? nullptr : shape->textFrame();
        if (!text || !text->hasText() || MomentToFit::isOver())
            return;
        const bool grows = text->autoFit() == drawing::TextAutoFit::ShapeToText;
        if (text->autoFit() == drawing::TextAutoFit::ShrinkText) {
            if (!text->testAutoFit())
                m_rooms.push_back({ shape, 0, {}, {}, false }); // the new design may not shrink it
        } else if (!grows) {
            // heightOfWords() brings the visual up to date, and areWordsOnPage() then reads it, so
            // their order matters. A null in touched notes that the words ran off the page before.
            m_rooms.push_back({ shape, heightOfWords(shape), {}, {}, text->testAutoFit() });
            if (!areWordsOnPage(shape, slide))
                m_rooms.back().touched.push_back(nullptr);
        } else if (shape->hasTransform2D() && ++growing <= MostGrowing) {
            // touchedBy() goes through all boxes for each growing text, so their number is
            // limited; those beyond it get no room and keep() leaves them alone.
            m_rooms.push_back({ shape, 0, *shape->transform2D(), boxes.touchedBy(shape), true });
        }
    });
}

void TextRooms::keep() const
{
    constexpr double Hair = 1.05;
    const VisualsForNow measured(m_slide->getSlideLayer());
    // Made anew, since the change may have moved shapes.
    Boxes boxes(m_slide);
    for (const Room &room : m_rooms) {
        if (MomentToFit::isOver())
            return;
        drawing::AbstractTextFrame *text = room.shape->getParent() ? room.shape->textFrame() : nullptr;
        if (!text || text->autoFit() == drawing::TextAutoFit::ShrinkText)
            continue;
        if (text->autoFit() == drawing::TextAutoFit::ShapeToText) {
            const std::vector<const drawing::AbstractShape *> touched = boxes.touchedBy(room.shape);
            // True when it now meets something it didn't meet before: {A} to {A, B} counts, {A, B}
            // to {A} doesn't.
            const bool touchesMore = !std::includes(room.touched.begin(), room.touched.end(), touched.begin(), touched.end(), std::less<>());
            const auto isBeside = [](const auto &all) { return !all.empty() && !all.front(); };
            const QSizeF before = room.place.extents(), now = drawing::placeOf(*room.shape).size();
            const bool leavesPage = isBeside(touched) && !isBeside(room.touched) && (now.height() > before.height() || now.width() > before.width());
            // A text that didn't grow before has no place to go back to. Otherwise it is held back
            // when it has grown off the page, or has become taller and meets something new.
            if (!room.place.isValid() || (!leavesPage && (now.height() <= before.height() || !touchesMore)))
                continue;
            text->SetWrapText(int(drawing::TextWrapEnum::Square));
            // The fit changes before the old place is set, so that the shape no longer grows with
            // its text when it gets it.
            text->setAutoFit(drawing::TextAutoFit::ShrinkText);
            room.shape->setTransform2D(room.place);
        } else {
            const QTransform way = drawing::ownToPage(*room.shape);
            // The length of the mapped left edge is the height on the page even when the shape is
            // turned or its group is scaled.
            const double box = QLineF(way.map(QPointF()), way.map(QPointF(0, drawing::placeOf(*room.shape).height()))).length();
            const bool mayRunOver = room.hasOwnFit && !text->testAutoFit(); // as it did before another design
            // The height is measured first, even if the text may run over, because
            // areWordsOnPage() below relies on it. Words that already took 120 in a box of 100 may
            // take up to 126.
            const bool isLonger = heightOfWords(room.shape) > Hair * std::max(box, room.height) && !mayRunOver;
            // A text that isn't longer is still shrunk when it has newly left the page; one that
            // was off it before keeps its letters.
            if (!isLonger && (!room.touched.empty() || areWordsOnPage(room.shape, m_slide)))
                continue;
        }
        text->setAutoFit(drawing::TextAutoFit::ShrinkText);
        fitText(room.shape);
        boxes.follow(room.shape);
    }
}

TriedTheme::TriedTheme(std::vector<ISlide *> seen)
    : m_seen(std::move(seen))
{
    s_tried = this;
}

TriedTheme::~TriedTheme() { s_tried = nullptr; }

// Has to be made before the theme changes, as it keeps the old looks. A slide counts when the page
// is the slide itself or is met on its way up through the pages it follows; without a page there
// are none.
SlideLooks::SlideLooks(ISlideBase *page)
{
    for (ISlide *slide : !page ? std::vector<ISlide *>() : s_tried ? s_tried->m_seen : slidesOf(page->getPresentation())) {
        ISlideBase *followed = slide;
        while (followed && followed != page)
            followed = followed->getFollowedSlide();
        if (followed)
            m_before.emplace_back(slide, themeLook(slide));
    }
}

HRESULT SlideLooks::follow() const
{
    for (const auto &[slide, look] : m_before) {
        Budget::rest();
        followTheme(slide, look);
        // Asked after the slide is done, so a stop falls between slides: those before it have the
        // new look, the others are untouched. It is E_ABORT even if that slide was the last.
        if (!Budget::take(1))
            return E_ABORT;
    }
    return S_OK;
}
