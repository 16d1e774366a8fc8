/*
 * Lays out the text of one frame and answers from that layout what is painted, measured, located
 * and fitted. Questions about the stream's own text go through _ReRender, which keeps the lines
 * while m_isCurrent holds and otherwise hands the old ones to _Render as a source for the new. A
 * change just clears that flag, so the work falls to the next question. Prompts take a path of
 * their own: they are laid out for each call and not kept. AutoFit measures the stream's text at
 * trial scales on the first path and writes the chosen scale to the frame. Init has to come first,
 * because layouts fail without a render object.
 */
#include "core/text/text_view_hit.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/group_shape.h"
#include "core/layer/hit_test.h"
#include "core/paint/painter_ext.h"
#include "core/text/text_estimate.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_layout.h"
#include "core/text/text_painter.h"

#include <QTextBoundaryFinder>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <map>
#include <utility>

KTextViewHitBase::KTextViewHitBase() = default;
KTextViewHitBase::~KTextViewHitBase() = default;

void KTextViewHitBase::Init(drawing::ITextFrameRender *render)
{
    // Kept as a plain pointer: the render object has to outlive this one or be replaced by another
    // Init.
    m_render = render;
}

ITextStream *KTextViewHitBase::GetTextStream() const
{
    return m_render ? m_render->getITextStreamForRender() : nullptr;
}

HRESULT KTextViewHitBase::SetTextRegion(const QRect &region, unsigned *wrapFlags, unsigned *)
{
    // Without flags from the caller the earlier ones stay.
    const unsigned flags = wrapFlags ? *wrapFlags : m_wrapFlags;
    const drawing::AbstractTextFrame *frame = m_render ? m_render->getTextFrame() : nullptr;
    // Lines that stand in one column are the same in any height.
    const bool isSame = region == m_region || (region.width() == m_region.width() && frame && frame->column() <= 1);
    // From 300 x 100 to 300 x 200 a single column keeps its lines, while two columns are laid out
    // anew, because their height decides where the second one begins.
    if (!isSame || flags != m_wrapFlags)
        m_isCurrent = false;
    m_region = region;
    m_wrapFlags = flags;
    return S_OK;
}

HRESULT KTextViewHitBase::SetRenderContent(int vertical)
{
    m_vertical = vertical;
    return S_OK;
}

// -------------------------------------------------------------------------------------------------------------- layout

TxLayout KTextViewHitBase::layoutFor(const QRect &region) const
{
    TxLayout layout;
    // A width of 0 stands for lines that don't wrap. Wrapped lines get at least 20, however narrow
    // the region is.
    layout.width = wraps() ? qMax(20, region.width()) : 0;
    layout.regionWidth = 0;
    layout.regionHeight = region.height();
    layout.theme = m_render->getTheme();
    layout.fontScale = m_render->fontScale();
    layout.reduction = m_render->lineSpaceReduction();
    using drawing::TextVerticalType;
    const TextVerticalType vertical = m_render->verticalType();
    const bool stacked = vertical == TextVerticalType::Stacked || vertical == TextVerticalType::StackedRightToLeft;
    layout.upright = stacked                                                                          ? TxUpright::All
        : vertical == TextVerticalType::EastAsian || vertical == TextVerticalType::MongolianVertical ? TxUpright::EastAsian
                                                                                                      : TxUpright::None;
    layout.linesReversed = vertical == TextVerticalType::Stacked || vertical == TextVerticalType::MongolianVertical;
    if (const drawing::AbstractTextFrame *frame = m_render->getTextFrame()) {
        // The column count is brought into 1 to 16: 0 becomes 1, and 40 becomes 16.
        layout.columns = qBound(1, frame->column(), 16);
        layout.columnGap = frame->columnSpacing() / EmuPerTwip;
        layout.columnsRightToLeft = frame->columnRightToLeft();
        layout.outerSpacing = frame->paraSpacing();
        layout.math = frame->mathFace();
        // Set only when the stream to render is not the frame's own; null stands for the usual
        // case.
        layout.shown = GetTextStream() == frame->textstream() ? nullptr : GetTextStream();
    }
    return layout;
}

HRESULT KTextViewHitBase::_Render(ITextStream *stream, const QRect *rect, std::shared_ptr<ZavRenderCache> *cache)
{
    if (!stream || !m_render)
        return E_FAIL;
    TxLayout layout = layoutFor(rect ? *rect : m_region);
    // Reading the flag also sets it back to true, so a call of forgetFormats counts for one
    // layout. It starts as false, so the first layout does not rely on earlier ones.
    layout.isOnlyEdited = std::exchange(m_isOnlyEdited, true);
    *cache = layout.layOut(stream, cache->get());
    return *cache ? S_OK : E_FAIL;
}

KTextViewHitBase::UsedColors KTextViewHitBase::usedColors() const
{
    // The addresses alone are compared later: another scheme or mapping object is noticed, new
    // colours within the same object are not.
    drawing::IThemeAgent *theme = m_render ? m_render->getTheme() : nullptr;
    return theme ? UsedColors(theme->colorScheme(), theme->schemeColorMapping()) : UsedColors();
}

/// What some pane shows of each text, by text, design and its colours. Others take the lines that look the same there.
static std::map<std::array<const void *, 4>, std::weak_ptr<ZavRenderCache>> shownLines;

HRESULT KTextViewHitBase::_ReRender()
{
    constexpr size_t MostTexts = 50000;
    // While isReady answers false, even current lines are laid out again, so that a subclass can
    // ask for more.
    if (m_isCurrent && isReady())
        return S_OK;
    // _Render may drop the last reference in m_cache. This one keeps the former lines alive until
    // the next layout.
    m_replaced = m_cache;
    // Lines that look the same are kept, but would ask the design that is gone for their colours.
    if (const UsedColors now = usedColors(); now != std::exchange(m_colors, now))
        m_cache.reset();
    const std::array<const void *, 4> key { GetTextStream(), m_render ? m_render->getTheme() : nullptr, m_colors.first, m_colors.second };
    // Only a view without lines of its own, be it new or with changed colours, borrows those of
    // another view. lock() gives null when that view's lines are gone, and then the layout starts
    // from nothing.
    if (const auto known = shownLines.find(key); !m_cache && known != shownLines.end())
        m_cache = known->second.lock();
    // Borrowed lines go through _Render as well, because they may have been made for another
    // region or scale.
    const HRESULT hr = _Render(GetTextStream(), &m_region, &m_cache);
    m_isCurrent = SUCCEEDED(hr);
    // The map holds weak pointers, so emptying it loses no lines in use, just the chance to share
    // them. Nothing else here removes expired entries.
    if (shownLines.size() > MostTexts)
        shownLines.clear();
    // Living lines that another view has entered stay. Ours take the place of a missing or expired
    // entry, or of the one that held our former lines.
    if (std::weak_ptr<ZavRenderCache> &known = shownLines[key]; known.expired() || known.lock() == m_replaced)
        known = m_cache;
    return hr;
}

void KTextViewHitBase::_ClearRender()
{
    // The old lines stay: the next layout takes what did not change from them.
    m_isCurrent = false;
}

std::shared_ptr<ZavRenderCache> KTextViewHitBase::layOutPrompt(const WCHAR *text, const QRect *region)
{
    // This stream gives the formats alone; the words come from the argument.
    ITextStream *stream = m_promptStream ? m_promptStream : GetTextStream();
    if (!stream || !m_render)
        return nullptr;
    return layoutFor(region ? *region : m_region).layOutText(toQString(text), stream);
}

HRESULT KTextViewHitBase::SetPlaceholderPromptContext(int isDefault, AbstractTextStream *stream)
{
    m_promptIsDefault = isDefault;
    // No reference is taken here: the stream has to live until another one or null is set.
    m_promptStream = stream;
    return S_OK;
}

// ------------------------------------------------------------------------------------------------------------ painting

HRESULT KTextViewHitBase::Draw(zpt::PainterExt *painter, DrawContent *content, const TxBeanGCPRange *range, int)
{
    // A design that was only tried has gone with its colours, and texts that were laid out meanwhile don't hear of it.
    if (m_isCurrent && m_colors != usedColors()) {
        // Both calls are needed: the first has the layout look at paragraphs that nobody edited,
        // the second gets _ReRender past its early return.
        forgetFormats();
        _ClearRender();
    }
    const HRESULT hr = _ReRender();
    if (FAILED(hr))
        return hr;
    // Has to follow the layout, whose height it records. Since a layout succeeds only with a
    // render object, m_render is used unchecked from here on.
    rememberSeen();
    // Works on a copy, so that the range holds for this call and the caller's content keeps its
    // own.
    DrawContent what = *content;
    if (range)
        what.only = *range;
    const auto *frame = m_render->getTextFrame();
    // Picture bullets come from the frame's own stream, even when another stream is shown.
    AbstractTextStream *stream = frame ? frame->textstream() : nullptr;
    TxPainter(painter->painter(), what, stream ? stream->GetPicBulletMgr() : nullptr).draw(*m_cache);
    return S_OK;
}

HRESULT KTextViewHitBase::DrawEx(const WCHAR *text, zpt::PainterExt *painter, const RECT *, DrawContent *content)
{
    const auto prompt = layOutPrompt(text, nullptr);
    if (!prompt)
        return E_FAIL;
    zpt::GraphicsStorer saved(painter->painter());
    // The matrix depends on the height of what is shown, so it is asked for with the prompt's
    // height and not with that of the stream's text.
    painter->setTransform(m_render->getTextFrameVisual()->renderMatrix(prompt->height()), true);
    TxPainter(painter->painter(), *content).draw(*prompt);
    return S_OK;
}

HRESULT KTextViewHitBase::DrawInverteRange(zpt::PainterExt *painter, DrawContent *content, const TxBeanGCPRange &range)
{
    const HRESULT hr = _ReRender();
    if (FAILED(hr))
        return hr;
    // The list is filled afresh, in whole numbers rounded outwards, so that each entry encloses
    // what was marked.
    content->lineRects.clear();
    const QVector<QRectF> rects = m_cache->rangeRects(range, true);
    for (const QRectF &rect : rects) {
        markSelected(painter->painter(), rect);
        content->lineRects.append(rect.toAlignedRect());
    }
    return S_OK;
}

// ----------------------------------------------------------------------------------------------------------- measuring

static QRectF unitedRects(const QVector<QRectF> &rects)
{
    // A null rectangle adds nothing to a union, so the origin is not drawn in. An empty list gives
    // a null rectangle.
    QRectF all;
    for (const QRectF &rect : rects)
        all |= rect;
    return all;
}

static RECT outerRect(const QRectF &rect)
{
    // Rounds outwards: 10.2 to 20.7 becomes 10 to 21. A plain cast would turn -0.5 into 0 and cut
    // the edge off.
    return { int(std::floor(rect.left())), int(std::floor(rect.top())), int(std::ceil(rect.right())),
        int(std::ceil(rect.bottom())) };
}

HRESULT KTextViewHitBase::GetBoundRect(const TxBeanGCPRange *range, bool, RECT &out)
{
    // When the layout fails, out stays as it was.
    const HRESULT hr = _ReRender();
    if (SUCCEEDED(hr))
        out = outerRect(range ? unitedRects(m_cache->rangeRects(*range)) : m_cache->bounds());
    return hr;
}

HRESULT KTextViewHitBase::GetBoundRectEx(const WCHAR *text, const QRect *region, RECT &out)
{
    const auto prompt = layOutPrompt(text, region);
    if (!prompt)
        return E_FAIL;
    // Mapped first and rounded last, so that the result also encloses a turned prompt.
    out = outerRect(m_render->getTextFrameVisual()->renderMatrix(prompt->height()).mapRect(prompt->bounds()));
    return S_OK;
}

QRectF KTextViewHitBase::GetEffectBoundRect(DrawContent *, const TxBeanGCPRange *range, bool)
{
    if (FAILED(_ReRender()))
        return QRectF();
    return range ? unitedRects(m_cache->rangeRects(*range)) : m_cache->bounds();
}

QRectF KTextViewHitBase::GetEffectBoundRectEx(DrawContent *, const WCHAR *text)
{
    RECT rect;
    return SUCCEEDED(GetBoundRectEx(text, nullptr, rect)) ? QRectF(rect.left, rect.top, rect.width(), rect.height())
                                                          : QRectF();
}

int KTextViewHitBase::GetLineCount()
{
    return SUCCEEDED(_ReRender()) ? int(m_cache->lines().size()) : 0;
}

int KTextViewHitBase::LocateLineIndex(int pos)
{
    return SUCCEEDED(_ReRender()) ? m_cache->lineAt(pos) : -1;
}

int KTextViewHitBase::LocateLineFirstGcp(int line)
{
    return SUCCEEDED(_ReRender()) && line >= 0 && line < int(m_cache->lines().size()) ? m_cache->lineStart(line) : -1;
}

// ------------------------------------------------------------------------------------------------------------- fitting

constexpr double kTolerance = 0.00001;

/// The boxes of diagrams are small, and their words stay whole.
static bool keepsWords(const drawing::AbstractTextFrame *frame)
{
    const drawing::AbstractShape *shape = frame ? frame->hostShape() : nullptr;
    // Climbs through all enclosing groups, because the diagram may be several levels further out.
    for (const drawing::GroupShape *group = shape ? shape->parentGroup() : nullptr; group; group = group->parentGroup()) {
        if (group->hasSmartArt() || group->hasDiagram())
            return true;
    }
    return false;
}

static bool breaksWords(const ZavRenderCache &text)
{
    for (const ZavRenderCache::Paragraph &paragraph : text.paragraphs()) {
        const std::vector<TxParagraph::Line> &lines = paragraph.layout->lines();
        QTextBoundaryFinder breaks(QTextBoundaryFinder::Line, paragraph.layout->source().text);
        // The first line begins with its paragraph and can't split a word. If "unfolding" goes on
        // in a second line from position 3, that is no boundary, and the answer is true.
        for (size_t i = 1; i < lines.size(); ++i) {
            breaks.setPosition(lines[i].start);
            if (!breaks.isAtBoundary())
                return true;
        }
    }
    return false;
}

bool KTextViewHitBase::isUnwrapped()
{
    const ZavRenderCache *text = upToDateCache();
    // Each paragraph has at least one line, so equal counts mean that none has a second.
    return text && text->lines().size() == text->paragraphs().size();
}

bool KTextViewHitBase::breaksWords()
{
    const ZavRenderCache *text = upToDateCache();
    return text && ::breaksWords(*text);
}

/// Nobody sees that empty lines at the end reach out of their frame.
static double heightOfLetters(const ZavRenderCache &text)
{
    size_t count = text.paragraphs().size();
    // Paragraph lengths of 12, 1, 7, 1, 1 give a count of 3: the empty one in the middle still
    // takes room, the last two don't. The first paragraph stays even when it is empty.
    while (count > 1 && text.paragraphs()[count - 1].displayLength <= 1)
        --count;
    if (count == text.paragraphs().size())
        return text.height();
    // With several columns the last line need not be the lowest, so all that count are compared.
    // The loop ends at the first line of the paragraphs left out, which exists because count is
    // smaller than their number here.
    double bottom = 0;
    for (int i = 0; size_t(text.lines()[size_t(i)].paragraph) < count; ++i)
        bottom = qMax(bottom, text.lines()[size_t(i)].top + text.lineBox(i).height);
    return bottom;
}

double KTextViewHitBase::neededHeight()
{
    if (FAILED(_ReRender()))
        return 0;
    // A diagram's text with a split word gets a height that no frame has, so that fitting goes on
    // to smaller letters.
    return keepsWords(m_render->getTextFrame()) && ::breaksWords(*m_cache) ? std::numeric_limits<double>::max() : heightOfLetters(*m_cache);
}

bool KTextViewHitBase::IsFitted(const RECT &rect)
{
    return neededHeight() <= rect.height() + 1;
}

/// How much its lines can come closer: by a fifth, but not below what new designs, which have 90 %, come to.
static double mostReduction(const ZavRenderCache &text)
{
    constexpr double Most = 0.2, Closest = 0.7;
    double reduction = Most;
    for (const ZavRenderCache::Paragraph &paragraph : text.paragraphs()) {
        const int spacing = paragraph.layout->source().para.lineSpacing;
        // The tightest paragraph decides for all: 100 % and 90 % allow the full 0.2, 80 % allows
        // 0.1, and 60 % nothing. Fixed spacing and empty paragraphs have no say.
        if (paragraph.displayLength > 1 && !TxLineSpacing::isTwips(spacing))
            reduction = qBound(0.0, TxLineSpacing::amount(spacing) / 100.0 - Closest, reduction);
    }
    return reduction;
}

/// All sizes that a text can take, the largest first. Line spacing gives way before the letters do.
std::vector<KTextViewHitBase::FittedSize> KTextViewHitBase::fittedSizes()
{
    constexpr double Step = 0.025;
    const double most = _CanChangeLineSpacing() && m_cache ? qMax(m_seen.reduction, mostReduction(*m_cache)) : 0; // also as it was seen
    std::vector<FittedSize> sizes { { _GetMaxFontScale(), 0 } };
    // With the default limits this is 30 steps: 1.0 without reduction, 1.0 with up to 0.1, then
    // 0.975 and so on down to 0.25. Where line spacing is fixed, the loop starts at 1, because 0
    // would repeat the first entry.
    const int count = qRound((_GetMaxFontScale() - _GetMinFontScale()) / Step);
    for (int i = _CanChangeLineSpacing() ? 0 : 1; i <= count; ++i) {
        const double scale = _GetMaxFontScale() - i * Step;
        // The tolerance keeps 0.9 among the sizes with 0.1, even if the subtraction ends just
        // below it.
        sizes.push_back({ scale, qMin(most, scale >= 0.9 - kTolerance ? 0.1 : 0.2) });
    }
    return sizes;
}

void KTextViewHitBase::rememberSeen()
{
    const drawing::AbstractTextFrame *frame = m_render->getTextFrame();
    // Recorded once: a text 90 high in a region of 120 has a fullness of 0.75. If AutoFit came
    // first, it has already set the scale, and the fullness stays unknown.
    if (m_seen.scale <= 0 && frame && frame->autoFit() == drawing::TextAutoFit::ShrinkText)
        m_seen = { m_render->fontScale(), m_render->lineSpaceReduction(), neededHeight() / qMax(1, m_region.height()) };
}

/// Not even with the smallest letters and a single line for each paragraph there is room. To lay out thousands of them
/// in each size takes seconds.
static bool isHopeless(const ZavRenderCache &text, double smallest, int room)
{
    constexpr double Closest = 0.5; // lines come closer, too
    double height = 0;
    // A deliberately low estimate: 1000 paragraphs with lines of 20 at a smallest scale of 0.25
    // still need 2500.
    for (const ZavRenderCache::Paragraph &paragraph : text.paragraphs())
        height += text.lineBox(paragraph.firstLine).height * smallest * Closest;
    return height > room;
}

HRESULT KTextViewHitBase::AutoFit(const RECT &rect)
{
    drawing::AbstractTextframeVisual *visual = m_render ? m_render->getTextFrameVisual() : nullptr;
    drawing::AbstractTextFrame *frame = m_render ? m_render->getTextFrame() : nullptr;
    if (!visual || !frame)
        return E_FAIL;
    // Other programs measure letters otherwise. What a text looked like holds as long as it is about as long as it was,
    // also after longer and shorter ones.
    if (m_seen.scale <= 0)
        m_seen = { frame->fontScale(), frame->lineSpaceReduction(), 0 };
    const double room = rect.height() + 1;
    // Nobody knows how full a text was that was changed before it was seen: it takes all the room, unless that is little more.
    const bool isKnown = m_seen.fullness > 0;
    // A text that was seen to reach out of its frame may go on doing so to the same degree.
    const double usual = isKnown ? m_seen.fullness * rect.height() : room;
    FittedSize size = m_seen;
    const auto heightAt = [&](const FittedSize &tried) {
        visual->setTrialScale(tried.scale, tried.reduction);
        // Without this _ReRender would return the lines of the scale tried before.
        _ClearRender();
        return neededHeight();
    };
    // Has to precede the test below, because layoutFor asks for the scale in force.
    visual->setTrialScale(size.scale, size.reduction);
    const bool isWhole = size.scale > _GetMaxFontScale() - kTolerance && size.reduction < kTolerance;
    // A text in full size that surely has room needs no layout at all. A shrunk one does, because
    // it may grow again, and so does a diagram's, whose words may be split.
    if (!isWhole || !GetTextStream() || keepsWords(frame) || !txIsSurelyWithin(layoutFor(m_region), GetTextStream(), rect.height())) {
        // Has to come before fittedSizes and isHopeless, which read the lines laid out here.
        const double height = heightAt(size);
        // In a frame of 200 with a fullness of 0.8, heights from 159 to 201 keep their size; above
        // that the text shrinks, below it may grow.
        const bool isTooLong = height > qMax(room, usual + 1), isShorter = height <= room && (!isKnown || height < usual - 1);
        const std::vector<FittedSize> sizes = fittedSizes();
        // Finds the first listed size that is not larger than the present one: 0.9 with 0.1 finds
        // itself, 0.62 with 0.2 finds 0.6.
        const auto own = std::find_if(sizes.begin(), sizes.end(), [&](const FittedSize &other) {
            return other.scale < size.scale - kTolerance
                || (other.scale < size.scale + kTolerance && other.reduction > size.reduction - kTolerance);
        });
        const auto largest = [&](auto from, auto to, double most) {
            // A binary search, as each try lays out the whole text. It relies on the sizes being
            // sorted so that heights fall along the list, and gives the end of the range when none
            // fits.
            return std::partition_point(from, to, [&](const FittedSize &tried) { return heightAt(tried) > most; });
        };
        if (isTooLong && own != sizes.end()) {
            // The lines were laid out at size.scale, so the smallest scale is taken relative to
            // it. Each column adds room.
            const bool isLost = isHopeless(*m_cache, _GetMinFontScale() / size.scale, rect.height() * qMax(1, frame->column()));
            const auto found = isLost ? sizes.end() : largest(own, sizes.end(), room);
            // If nothing fits, the smallest size is taken all the same.
            size = found == sizes.end() ? sizes.back() : *found;
        } else if (isShorter) {
            // What was as large as its frame had room for takes all of it again.
            const auto lineOf = [](const FittedSize &each) { return each.scale * (1 - each.reduction); };
            // Full means that the next larger size would have gone beyond the frame. At 0.9 with
            // 0.1 a line counts 0.81, at 0.925 it counts 0.8325: a fullness of 0.98 gives 0.816
            // and was full, 0.95 gives 0.791 and was not.
            const bool wasFull = own != sizes.begin() && m_seen.fullness * lineOf(own[-1]) > lineOf(size);
            const auto found = largest(sizes.begin(), own, wasFull ? room : qMin(room, usual + 1));
            // Other programs have sizes that ours don't lead back to: their lines stay close until all have room.
            const bool isOurs = own != sizes.end() && own->scale > size.scale - kTolerance;
            const double moreBetween = isOurs || found->reduction < kTolerance ? size.reduction - found->reduction : 0;
            constexpr double LittleMore = 0.05; // of the letters, or of the room between lines
            // With unknown fullness a small gain is left alone: 0.9 does not become 0.925, but it
            // does become 0.975.
            if (found != own && (isKnown || qMax(found->scale - size.scale, moreBetween) > LittleMore))
                size = *found;
        }
    }
    // Nothing returns between the first trial and this line; an early return would leave a trial
    // scale on the visual.
    visual->setTrialScale(-1, 0);
    // The frame is written to only for a real difference, so fitting again with the same result
    // leaves it untouched.
    if (std::abs(frame->fontScale() - size.scale) > kTolerance)
        frame->setFontScale(size.scale);
    if (std::abs(frame->lineSpaceReduction() - size.reduction) > kTolerance)
        frame->setLineSpaceReduction(size.reduction);
    return S_OK;
}

HRESULT _TxCreateTextViewHit(drawing::ITextFrameRender *render, const QRect &region, unsigned flags, unsigned second,
    int renderContent, KTextViewHitBase **out)
{
    if (!out)
        return E_INVALIDARG;
    auto *hit = zbase::KComObject<KTextViewHitBase>::create();
    // Init comes before SetTextRegion, which asks the render object for the frame's columns.
    hit->Init(render);
    hit->SetRenderContent(renderContent);
    hit->SetTextRegion(region, &flags, &second);
    *out = hit;
    return S_OK;
}
