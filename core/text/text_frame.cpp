/*
 * Joins a text stream to the shape that shows it. The stream is made on first need by
 * ensureTextStream; until then the frame answers from its initial styles, which move into the
 * stream when it is born. Styles come from two sheets, the frame's own and one derived from the
 * font reference in the shape's style. The text engine reaches the frame through the IKTextFrame
 * methods, which translate its numbers to drawing properties and back and put change notices
 * around each write. Those notices also go to the parent, so shape and text repaint together.
 * registerTextFrames has to run before shapes can get such frames.
 */
#include "core/text/text_frame.h"

#include "core/base/units.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/dynamic_shape_factory.h"
#include "core/drawing/shape.h"
#include "core/drawing/theme.h"
#include "core/layer/change_hints.h"
#include "core/layer/context.h"
#include "core/layer/layer_types.h"
#include "core/layer/root_model.h"
#include "core/store/transaction_tool.h"
#include "core/text/font_table.h"
#include "core/text/math_face.h"
#include "core/text/registration.h"
#include "core/text/text_frame_visual.h"
#include "core/text/text_range.h"
#include "core/text/text_selection.h"
#include "core/text/text_stream.h"
#include "core/text/text_styles.h"

#include <algorithm>
#include <cmath>
#include <deque>

namespace drawing {

// One maker for all frames. While it is null, frames have no math and isMath is false.
static AbstractTextFrame::MathMgrMaker s_mathMgrMaker = nullptr;

AbstractTextFrame::AbstractTextFrame()
    : DefaultLayer(static_cast<AbstractModel *>(this))
{
}

AbstractTextFrame::~AbstractTextFrame()
{
    // The math part was made for this frame, so it is given back while the stream is still
    // attached.
    if (m_math)
        m_math->Release();
    if (m_stream) {
        // History may hold the text longer than its frame.
        m_stream->Init(nullptr);
        m_stream->Release();
    }
}

HRESULT AbstractTextFrame::QueryInterface(const GUID &id, void **out)
{
    if (!out)
        return E_POINTER;
    *out = id == iidOf<IKTextFrame>() || id == iidOf<IUnknown>() ? static_cast<IKTextFrame *>(this) : nullptr;
    return *out ? S_OK : E_NOINTERFACE;
}

// ------------------------------------------------------------------------------------------------------------ text

KTextStreamBase *AbstractTextFrame::createTextStream(IKDataLayer *layer)
{
    // Starts as null, so a creation that sets nothing yields null, which ensureTextStream checks
    // before each use.
    KTextStreamBase *stream = nullptr;
    zav::createAtom(layer, &stream);
    return stream;
}

AbstractTextStream *AbstractTextFrame::ensureTextStream()
{
    if (!m_stream) {
        AbstractGlobalData *data = getGlobalData();
        // The frame becomes the owner of the new stream: setTextStream keeps this reference and
        // the destructor releases it. Without global data the stream is made with a null data
        // layer.
        KTextStreamBase *stream = createTextStream(data ? data->getDataLayer() : nullptr);
        if (stream)
            setTextStream(stream);
        if (stream && m_initialStyles) {
            // The initial styles may be shared with the theme's defaults and with cloned frames,
            // so the stream gets its own clone, made in its own data layer. After the reset the
            // stream is the only source of styles.
            const auto own = _TxCloneTextStyles(m_initialStyles.get(), data ? data->getDataLayer() : nullptr);
            stream->SetTextBoxStyles(own.get());
            m_initialStyles.reset();
        }
        if (stream)
            recordFromBirth(stream); // the frame may be older than the open step
    }
    return m_stream;
}

// Takes over the caller's reference and adds none of its own. The old stream is detached before it
// is released, because others may still hold it and it must not point back to this frame. Null
// leaves the frame without text.
void AbstractTextFrame::setTextStream(AbstractTextStream *stream)
{
    if (m_stream) {
        m_stream->Init(nullptr);
        m_stream->Release();
    }
    m_stream = stream;
    if (m_stream)
        m_stream->Init(this);
}

bool AbstractTextFrame::hasText() const
{
    // A stream counts its closing paragraph mark, so an empty text has length 1 and "ab" has
    // length 3.
    return m_stream && m_stream->GetLength() > 1;
}

QList<zav::KStyleSheet *> AbstractTextFrame::getTextStyleSheets()
{
    QList<zav::KStyleSheet *> sheets;
    // The frame's own sheet comes before the shape's. Missing sheets are left out, so the list has
    // no null entries and may be empty.
    for (zav::KStyleSheet *sheet : { getTextFrameStyleSheet(), getShapeTextStyleSheet() }) {
        if (sheet)
            sheets.append(sheet);
    }
    return sheets;
}

zav::KStyleSheet *AbstractTextFrame::getTextFrameStyleSheet()
{
    // Before the stream exists, the initial styles answer, so a frame without text already reports
    // the look its text will have.
    IKTextStyles *styles = m_stream ? m_stream->GetTextBoxStyles() : m_initialStyles.get();
    zav::KStyleSheet *sheet = nullptr;
    return styles && styles->GetStyleSheet(TextTypeOther, &sheet) == S_OK ? sheet : nullptr;
}

static zbase::tv_stdptr<zav::KStyleSheet> makeSheet(const FontReference &font)
{
    using namespace TxThemeFont;
    const auto sheet = zav::KStyleSheet::create(nullptr);
    const bool isMajor = font.index() == FontMajor;
    // Every level, TxMaxLevel included, gets the same values, because a shape's style knows no
    // levels. What the reference leaves open, a font index of FontNone or an empty colour, stays
    // unset in the sheet.
    for (int level = 0; level <= TxMaxLevel; ++level) {
        zav::KStyle *style = sheet->ensureLevel(level, false);
        if (font.index() != FontNone) {
            style->setProperty(Chp::FontLatin, isMajor ? MajorLatin : MinorLatin);
            style->setProperty(Chp::FontAsian, isMajor ? MajorAsian : MinorAsian);
            style->setProperty(Chp::FontComplex, isMajor ? MajorComplex : MinorComplex);
        }
        if (!font.color().isEmpty()) {
            DlFill *color = DlFill::NewInstance(Fill(font.color()));
            style->setProperty(Chp::TextColor, reinterpret_cast<ZVALUE>(color));
            // Gives back the reference from NewInstance once the style has the value; otherwise
            // one fill would leak for each level.
            color->Release();
        }
    }
    return sheet;
}

/// Thousands of shapes share a few styles, and nobody writes into their sheets.
static zbase::tv_stdptr<zav::KStyleSheet> sheetOf(const FontReference &font)
{
    constexpr size_t Most = 16;
    static std::deque<std::pair<FontReference, zbase::tv_stdptr<zav::KStyleSheet>>> known;
    const auto found = std::find_if(known.begin(), known.end(), [&font](const auto &entry) { return entry.first == font; });
    if (found != known.end())
        return found->second;
    // Entries leave in the order they came, as a hit does not move its entry forward: a 17th font
    // pushes out the first. A sheet dropped here lives on in the frames that hold it.
    if (known.size() == Most)
        known.pop_back();
    known.emplace_front(font, makeSheet(font));
    return known.front().second;
}

/// What the shape's style says of its text.
zav::KStyleSheet *AbstractTextFrame::getShapeTextStyleSheet()
{
    const auto *shape = dynamic_cast<const AbstractShape *>(getParent());
    const FontReference font = shape && shape->hasStyle() ? shape->style().fontReference() : FontReference();
    // No m_shapeFont means the default reference, so frames of unstyled shapes allocate nothing.
    // The sheet is looked up again only when the reference differs from the remembered one, which
    // makes repeated calls cheap and still notices a new shape style.
    if (m_shapeFont ? !(font == *m_shapeFont) : !(font == FontReference())) {
        m_shapeFont = std::make_unique<FontReference>(font);
        m_shapeSheet = font == FontReference() ? nullptr : sheetOf(font);
    }
    return m_shapeSheet.get();
}

// Takes effect only if set before the stream is made; afterwards the stream's own styles are used.
void AbstractTextFrame::setInitialStyles(IKTextStyles *styles)
{
    m_initialStyles = styles;
}

void AbstractTextFrame::setFrameProperties(const AbstractTextFrameProperty &other)
{
    // Called for its side effect: it logs the old data for undo before the next line replaces it.
    // The clone keeps later edits here from reaching the source, which may be a theme's default.
    editFrameData();
    m_data = ZavAtomPtr(other.frameData().clone());
}

AbstractModel *AbstractTextFrame::cloneContent(AbstractShape *host)
{
    AbstractModel *made = host->createTextFrame();
    auto *copy = dynamic_cast<AbstractTextFrame *>(made);
    // The host decides what kind of frame it makes. If it is not one of these, it is returned as
    // made, without content.
    if (!copy)
        return made;
    copy->m_data = m_data;
    copy->m_shapeSheet = m_shapeSheet;
    copy->m_initialStyles = m_initialStyles;
    ITextStream *text = nullptr;
    // The reference from Clone passes to the copy, which attaches the stream to itself. If cloning
    // fails, the copy has no stream and makes an empty one when it first needs it.
    if (m_stream && SUCCEEDED(m_stream->Clone(nullptr, &text)))
        copy->setTextStream(static_cast<AbstractTextStream *>(text));
    return made;
}

AbstractShape *AbstractTextFrame::hostShape() const
{
    AbstractModel *model = getParent();
    // Climbs past any models between frame and shape. The loop stops at a shape or at null, which
    // is why the static_cast below is enough.
    while (model && !dynamic_cast<AbstractShape *>(model))
        model = model->getParent();
    return static_cast<AbstractShape *>(model);
}

static AbstractModel *makeFrame(AbstractShape *)
{
    return new TextFrame;
}

static void applyTextDefaults(AbstractShape *shape, const ThemeDefObject &object)
{
    AbstractTextFrame *frame = shape->makeTextFrame();
    if (!frame)
        return;
    if (const AbstractTextFrameProperty *defaults = object.textBoxProperty().get()) {
        // Frames on charts come with margins of their own.
        const bool keepsMargins = frame->testTextInset() && !defaults->testTextInset();
        // Read before setFrameProperties, which replaces the whole data, margins included. They
        // are put back only if the frame had set some and the defaults have none; margins named by
        // the defaults win.
        const QMargins margins = frame->textInset();
        frame->setFrameProperties(*defaults);
        if (keepsMargins)
            frame->setTextInset(margins);
    }
    // Done even when the theme has no text box properties. If the object carries no list style,
    // the initial styles become null.
    frame->setInitialStyles(zbase::tv_stdptr<IUnknown>(object.lstStyle()).query<IKTextStyles>().get());
}

// -------------------------------------------------------------------------------------------------------- services

IKTextEnv *AbstractTextFrame::getTextEnv() const
{
    AbstractGlobalData *data = const_cast<AbstractTextFrame *>(this)->getGlobalData();
    return data ? data->getTextEnv() : nullptr;
}

IThemeAgent *AbstractTextFrame::getTheme() const
{
    AbstractGlobalData *data = const_cast<AbstractTextFrame *>(this)->getGlobalData();
    return data ? data->getThemeAgent() : nullptr;
}

IKFontTable *AbstractTextFrame::getFontTable() const
{
    IKTextEnv *env = getTextEnv();
    zbase::tv_stdptr<IKFontTable> table;
    if (env)
        env->GetFontTable(table.put());
    // The document holds it for as long as its texts live.
    return table.get();
}

IKTransactionTool *AbstractTextFrame::getTransactionTool() const
{
    AbstractRootModel *root = getRoot();
    // Null as long as the frame is not in a tree with a root.
    return root ? root->transactionTool() : nullptr;
}

void AbstractTextFrame::setMathMgrMaker(MathMgrMaker maker)
{
    s_mathMgrMaker = maker;
}

IKOMathMgr *AbstractTextFrame::mathMgr()
{
    // One call to the maker yields both: the face is returned and the manager is written through
    // the pointer. If it returns null, the next call tries again.
    if (!m_math && s_mathMgrMaker)
        m_math = s_mathMgrMaker(this, &m_mathMgr);
    return m_mathMgr;
}

IKOMathTextFace *AbstractTextFrame::mathFace() const
{
    // Made on first need, but only for a frame with a stream: without text there is no math to
    // look for, and asking should not create any.
    if (!m_math && m_stream)
        const_cast<AbstractTextFrame *>(this)->mathMgr();
    return m_math;
}

bool AbstractTextFrame::IsEquation() const
{
    TxBeanGCPRange equation;
    // True if a single equation fills the whole text. With length 6 the closing mark is at 5, so
    // an equation from 0 must end at 5 or later; one more letter behind it makes the length 7, and
    // 5 >= 6 fails. isMath comes first because it ensures that m_math is not null.
    return isMath() && m_math->mathRangeAt(0, &equation) && equation.start == 0
        && equation.end() >= m_stream->GetLength() - 1;
}

bool AbstractTextFrame::isMath() const
{
    const IKOMathTextFace *math = mathFace();
    return math && math->hasMath();
}

// ------------------------------------------------------------------------------------------------------------ tree

int AbstractTextFrame::getModelType() const
{
    return ModelType::TextFrame;
}

int AbstractTextFrame::getLayerType() const
{
    return LayerType::TextFrame;
}

// The frame has a single atom, so the index is ignored; editFrameData logs its changes under index
// 0.
ZavAtomPtr &AbstractTextFrame::getAtom(int)
{
    return m_data;
}

AbstractTextframeVisual *AbstractTextFrame::textVisual()
{
    // Visuals belong to a context, so the answer depends on which one is active and is null
    // without one.
    AbstractContext *context = getActiveContext();
    return context ? dynamic_cast<AbstractTextframeVisual *>(getVisual(context)) : nullptr;
}

AbstractSelection *AbstractTextFrame::createSelection(int id)
{
    return new TextSelection(id);
}

// The way to writable data: call it before each change, not after, since it logs the state it
// finds. Missing data is created first, so the result is never null.
TextFrameData *AbstractTextFrame::editFrameData()
{
    if (!m_data)
        m_data = ZavAtomPtr(new TextFrameData);
    logPropertyChange(0, m_data.get(), ChangeHint::Everything);
    return m_data.as<TextFrameData>();
}

void AbstractTextFrame::notifyModelChanging(unsigned hint)
{
    AbstractAtomModel::notifyModelChanging(hint);
    // The shape around the text repaints with it: shadows and glows are made of both.
    if (AbstractModel *shape = getParent())
        shape->notifyModelChanging(hint);
}

void AbstractTextFrame::notifyModelChanged(unsigned hint)
{
    AbstractAtomModel::notifyModelChanged(hint);
    if (AbstractModel *shape = getParent())
        shape->notifyModelChanged(hint);
}

// Changes nothing itself; the pair of notices alone makes the listeners lay out and repaint the
// text again.
void AbstractTextFrame::syncTextLayout()
{
    notifyModelChanging(ChangeHint::TextLayout);
    notifyModelChanged(ChangeHint::TextLayout);
}

// ----------------------------------------------------------------------------------------------------- IKTextFrame

HRESULT AbstractTextFrame::AttatchText(ITextStream *text)
{
    // Streams from outside are refused. Null is the only valid argument and asks the frame to have
    // a stream of its own.
    if (text)
        return E_INVALIDARG;
    return ensureTextStream() ? S_OK : E_FAIL;
}

// Unlike GetTextRange, this creates nothing: it gives null for a frame whose text has not been
// needed yet.
ITextStream *AbstractTextFrame::GetTextStream() const
{
    return m_stream;
}

HRESULT AbstractTextFrame::GetTextRange(IKTextRange **out)
{
    if (!out)
        return E_INVALIDARG;
    *out = nullptr;
    AbstractTextStream *stream = ensureTextStream();
    // Leaves out the closing mark: length 1 gives the empty range { 0, 0 }.
    return stream ? _TxCreateTextRange(stream, { 0, stream->GetLength() - 1 }, out) : E_FAIL;
}

HRESULT AbstractTextFrame::GetTextBoxPad(RECT &pad) const
{
    const QMargins inset = textInset();
    // The text engine counts in twips, drawings in EMU. With 635 EMU to the twip, an inset of
    // 91440 becomes 144.
    auto twips = [](int emu) { return int(std::ceil(emu / EmuPerTwip)); };
    pad = { twips(inset.left()), twips(inset.top()), twips(inset.right()), twips(inset.bottom()) };
    return S_OK;
}

HRESULT AbstractTextFrame::SetTextBoxPad(const RECT &pad)
{
    notifyModelChanging(ChangeHint::Everything);
    // A side of -1 is left as it is: { 144, -1, 144, -1 } sets left and right only. The outer
    // notices enclose all four sides.
    if (pad.left != -1)
        setTextInsetLeft(pad.left * EmuPerTwip);
    if (pad.top != -1)
        setTextInsetTop(pad.top * EmuPerTwip);
    if (pad.right != -1)
        setTextInsetRight(pad.right * EmuPerTwip);
    if (pad.bottom != -1)
        setTextInsetBottom(pad.bottom * EmuPerTwip);
    notifyModelChanged(ChangeHint::Everything);
    return S_OK;
}

HRESULT AbstractTextFrame::GetMargin(RECT &margin) const
{
    return GetTextBoxPad(margin);
}

HRESULT AbstractTextFrame::GetOffset(RECT &offset) const
{
    offset = {};
    return S_OK;
}

HRESULT AbstractTextFrame::GetHorizontalAnchor(int *anchor) const
{
    *anchor = textAnchorCenter() ? 2 : 1;
    return S_OK;
}

HRESULT AbstractTextFrame::SetHorizontalAnchor(int anchor)
{
    if (anchor != 1 && anchor != 2)
        return E_INVALIDARG;
    notifyModelChanging(ChangeHint::Everything);
    setTextAnchorCenter(anchor == 2);
    notifyModelChanged(ChangeHint::Everything);
    return S_OK;
}

HRESULT AbstractTextFrame::GetVerticalAnchor(int *anchor) const
{
    // Anchors 3 and 4 are middle and bottom; any other type reads as 1, top.
    const TextAnchoringType type = textAnchorType();
    *anchor = type == TextAnchoringType::Middle ? 3 : type == TextAnchoringType::Bottom ? 4 : 1;
    return S_OK;
}

HRESULT AbstractTextFrame::SetVerticalAnchor(int anchor)
{
    if (anchor < 1 || anchor > 5)
        return E_INVALIDARG;
    notifyModelChanging(ChangeHint::Everything);
    // Five values fall on three types: 2 becomes top and 5 becomes bottom, so they read back as 1
    // and 4.
    setTextAnchorType(anchor == 3 ? TextAnchoringType::Middle
            : anchor >= 4         ? TextAnchoringType::Bottom
                                  : TextAnchoringType::Top);
    notifyModelChanged(ChangeHint::Everything);
    return S_OK;
}

// By vertical type.
constexpr int kOrientations[] = { 1, 3, 2, 5, 4, 6, 7 };

HRESULT AbstractTextFrame::GetOrientation(int *orientation) const
{
    *orientation = kOrientations[int(verticalType())];
    return S_OK;
}

HRESULT AbstractTextFrame::SetOrientation(int orientation)
{
    // The reverse lookup: 5 is found at index 3 and sets vertical type 3, which reads back as 5.
    // This works because no number occurs twice. Unknown numbers are refused before any notice
    // goes out.
    const int *found = std::find(std::begin(kOrientations), std::end(kOrientations), orientation);
    if (found == std::end(kOrientations))
        return E_INVALIDARG;
    notifyModelChanging(ChangeHint::Everything);
    setVerticalType(TextVerticalType(found - kOrientations));
    notifyModelChanged(ChangeHint::Everything);
    return S_OK;
}

HRESULT AbstractTextFrame::GetWrapText(int *wrap) const
{
    *wrap = textWrap() != TextWrapEnum::None;
    return S_OK;
}

HRESULT AbstractTextFrame::SetWrapText(int wrap)
{
    notifyModelChanging(ChangeHint::Everything);
    // Any number but 0 means square wrapping; when read, each type other than None gives 1.
    setTextWrap(wrap ? TextWrapEnum::Square : TextWrapEnum::None);
    notifyModelChanged(ChangeHint::Everything);
    return S_OK;
}

HRESULT AbstractTextFrame::GetAutoSize(int *mode) const
{
    // 1 lets the shape follow its text, 2 shrinks the text, and 0 stands for all else. SetAutoSize
    // uses the same numbers and refuses others.
    const TextAutoFit fit = autoFit();
    *mode = fit == TextAutoFit::ShapeToText ? 1 : fit == TextAutoFit::ShrinkText ? 2 : 0;
    return S_OK;
}

HRESULT AbstractTextFrame::SetAutoSize(int mode)
{
    if (mode < 0 || mode > 2)
        return E_INVALIDARG;
    notifyModelChanging(ChangeHint::Everything);
    setAutoFit(mode == 1 ? TextAutoFit::ShapeToText : mode == 2 ? TextAutoFit::ShrinkText : TextAutoFit::None);
    notifyModelChanged(ChangeHint::Everything);
    return S_OK;
}

HRESULT AbstractTextFrame::AutoFit(int, int)
{
    return E_NOTIMPL;
}

HRESULT AbstractTextFrame::GetShadingColor(uint32_t *, void *) const
{
    return E_NOTIMPL;
}

}

// Drawings lie below the text engine and learn here how shapes come by their text.
void registerTextFrames()
{
    using namespace drawing;
    AbstractShape::setTextFrameMaker(makeFrame);
    // Shapes for which makeTextFrame gives no frame are left untouched by these defaults.
    KDefaultDynamicShapeFactory::setTextDefaults(applyTextDefaults);
}
