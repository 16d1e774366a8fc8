/*
 * Makes the text stream of the core fit for slides. It creates fonts that know links, sets
 * languages by script, decides where a link ends while someone writes, and tells the animation
 * keeper which paragraphs an edit changed. Before fields are translated or measured, the text
 * filter is set to the text's own slide, because that filter is shared and may still point to
 * another one. beginParagraphEvents() and flushParagraphEvents() enclose an edit, with m_before
 * carrying the old paragraphs from one to the other. The placeholder stream adds its own rules for
 * autofit.
 */
#include "vyn/model/text/text_stream.h"

#include "core/base/link_address.h"
#include "core/drawing/shape.h"
#include "core/layer/document.h"
#include "core/runtime/dirs.h"
#include "core/runtime/product.h"
#include "core/text/font_table.h"
#include "core/text/text_frame.h"
#include "vyn/model/design/seen_words.h"
#include "vyn/model/document/animation_keeper.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/slides/design_arrival.h"
#include "vyn/model/slides/guest_links.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/text/anim_text_iterator.h"
#include "vyn/model/text/placeholder_text_frame.h"
#include "vyn/model/text/slide_text_filter.h"
#include "vyn/model/text/text_fonts.h"

using zav::KPropertyBagRef;
using zbase::tv_stdptr;

constexpr int kEnglish = 0x409;
constexpr int kThai = 0x41E;

KVynTextStream::KVynTextStream() = default;
KVynTextStream::~KVynTextStream() = default;

HRESULT KVynTextStream::QueryInterface(const GUID &id, void **out)
{
    if (!out || id != iidOf<IKVynTextBox>())
        return KTextStreamBase::QueryInterface(id, out);
    *out = static_cast<IKVynTextBox *>(this);
    // The caller gets a reference of its own, as with any QueryInterface().
    AddRef();
    return S_OK;
}

HRESULT KVynTextStream::Clone(IUnknown *, ITextStream **out)
{
    // KVynPlaceholderTextStream has the same line, so that a copy is of its own class and keeps
    // its autofit rules.
    return cloneAs(this, out);
}

ISlideBase *KVynTextStream::slide() const
{
    return m_frame ? getSlideBase(m_frame) : nullptr;
}

int KVynTextStream::isProtectedReadOnly()
{
    const VynDocumentLayer *layer = m_frame ? getDocumentLayer(m_frame) : nullptr;
    IKDocument *document = layer ? layer->getDocument() : nullptr;
    const auto protection = document ? document->service<IKPresDocumentProtection>() : nullptr;
    // Each step on the way may be missing; a text without frame, document or protection counts as
    // open for writing.
    return protection ? protection->IsReadOnly() : 0;
}

// -------------------------------------------------------------------------------------------------------- new texts

void KVynTextStream::fillDefaultProperties(KPropertyBagRef &chp, KPropertyBagRef &)
{
    const int language = _zav_GetCurrentLanguage();
    chp.set(Chp::Language, language);
    // A text in English gets no second language; any other gets English, or Thai where that
    // feature is open.
    if (language != kEnglish)
        chp.set(Chp::AltLanguage, zrt::product::isThaiFeatureOpen() ? kThai : kEnglish);
}

HRESULT KVynTextStream::_CreateTextFont(
    zav::KPropertyBag *bag, const QMap<int, zav::KStyle *> &, const QList<zav::KStyle *> &styles, KTextFontBase **out)
{
    IKTextEnv *env = GetTextEnv();
    return createVynTextFont(bag, styles, GetFontTable(), _GetTheme(), env ? uint32_t(env->GetUiLanguage()) : 0, out);
}

HRESULT KVynTextStream::initContent(int type, bool keep)
{
    // Notes are reported as done without any content being set up.
    return GetTextHeader() == TextTypeNotes ? S_OK : KTextStreamBase::initContent(type, keep);
}

HRESULT KVynTextStream::_DeleteText(const TxBeanGCPRange &range, int keepMark, int flag)
{
    // Only boxes without a prompt are marked, so that idle time doesn't remove one that shows a
    // prompt when empty. Deleting in a box with a type also takes back an earlier mark.
    if (auto *frame = dynamic_cast<VynTextFrame *>(m_frame))
        frame->setTextDeleted(frame->textBoxType() == drawing::TextBoxType::None);
    return KTextStreamBase::_DeleteText(range, keepMark, flag);
}

bool KVynTextStream::endsWithItsWords(ZVALUE link, const QString &words, Written how) const
{
    ISlideBase *page = slide();
    const auto actions = zbase::queryInterface<IKActionSettingsImpl>(reinterpret_cast<IUnknown *>(link));
    const QString address = anyAddress(actions.get());
    // Stands before the test for an address, because an action may have none. Words written inside
    // the link don't end it here.
    if (how != Written::InLink && hasGuestAction(actions.get()) && !isSeenLink(m_frame, actions.get()))
        return true;
    if (address.isEmpty())
        return false;
    // Who types another address, a new line, or other words where no link is seen, doesn't want readers to get to the old page. One that leads elsewhere than it says is a trap.
    const LinkWords::Kind kind = linkWords(words, address).kind;
    const bool isNew = leadsOut(address) && (how == Written::OverLine || (how == Written::OverLink && !isSeenLink(m_frame, address)));
    // Typed words end the link if they aren't free words or if isNew holds. Words that nobody
    // typed end it only when they name another address, or when the link itself is a guest's.
    return (isTyped() && (kind != LinkWords::Free || isNew)) || kind == LinkWords::OtherAddress
        || (page && isGuestLink(page->getPresentation(), address));
}

bool KVynTextStream::isUnseenOnPaper(int pos) const
{
    auto *text = const_cast<KVynTextStream *>(this);
    return text->GetTextHeader() == TextTypeNotes && !isSeenAt(text, pos);
}

bool KVynTextStream::isUnseenGuest(int pos, int beside) const
{
    return !isSeenBeside(const_cast<KVynTextStream *>(this), pos, beside) && isFromStrangers(m_frame);
}

// ------------------------------------------------------------------------------------------------------------ fields

void KVynTextStream::showOwnSlide()
{
    // Texts without fields skip this, as they have nothing that depends on the slide shown.
    if (ISlideBase *home = GetPlaceholderCount() ? slide() : nullptr)
        RestTextFilter(home);
}

HRESULT KVynTextStream::TranslateMCText(const WCHAR *text, const TxBeanGCPRange &range, BSTR *out)
{
    showOwnSlide();
    return KTextStreamBase::TranslateMCText(text, range, out);
}

HRESULT KVynTextStream::CP2DispRange(int &start, int &length)
{
    // The places depend on how long the fields are when shown: a number takes one letter on slide
    // 9 and two on slide 10. Measured for another slide, all that follows would be off.
    showOwnSlide();
    return KTextStreamBase::CP2DispRange(start, length);
}

// --------------------------------------------------------------------------------------------------------- animation

HRESULT KVynTextStream::createAnimTextIterator(
    const TxBeanGCPRange &range, int unitKind, IAnimTextIterator **out, bool mergeBlanks)
{
    // The leading colons pick the free function; without them the name would mean this very
    // method.
    return ::createAnimTextIterator(this, range, IAnimTextIterator::Unit(unitKind), mergeBlanks, out);
}

static AnimatedParagraphs paragraphsOf(const KTextStreamBase &stream)
{
    AnimatedParagraphs found;
    int start = 0;
    for (const TxPara &paragraph : stream.data().paras) {
        // The length includes the paragraph mark, which is cut off here. Lengths of 3 and 4 give
        // the letters 0 to 1 and 3 to 5.
        found.push_back({ int(getPropBagValue(paragraph.pap.get(), Pap::Level)), stream.data().text.mid(start, paragraph.length - 1) });
        start += paragraph.length;
    }
    return found;
}

static const drawing::AbstractShape *shapeOf(const AbstractModel *frame)
{
    return frame ? dynamic_cast<const drawing::AbstractShape *>(frame->getParent()) : nullptr;
}

void KVynTextStream::beginParagraphEvents()
{
    // Cleared first, so that paragraphs from an earlier edit can't be compared with this one.
    m_before.clear();
    // While a text is copied, the copy borrows the frame of its original.
    ISlideBase *home = animationKeeper() && m_frame && m_frame->textstream() == this ? slide() : nullptr;
    const drawing::AbstractShape *shape = home ? shapeOf(m_frame) : nullptr;
    // Paragraphs are copied only for a shape whose animation follows its text. An empty m_before
    // tells flushParagraphEvents() that there is nothing to report.
    if (shape && animationKeeper()->followsText(home, shape->id()))
        m_before = paragraphsOf(*this);
}

void KVynTextStream::flushParagraphEvents()
{
    // Taking m_before away makes a second flush do nothing: both lists are then empty and so
    // equal.
    const AnimatedParagraphs before = std::exchange(m_before, {}), after = before.empty() ? AnimatedParagraphs() : paragraphsOf(*this);
    const drawing::AbstractShape *shape = before == after ? nullptr : shapeOf(m_frame);
    if (shape && slide())
        animationKeeper()->textChanged(slide(), shape->id(), before, after);
}

// --------------------------------------------------------------------------------------------------------- languages

namespace {

// Neutral letters have no script of their own and take that of the letters around them.
enum class Script { Neutral, EastAsian, Other };

Script scriptOf(QChar character)
{
    const ushort c = character.unicode();
    constexpr QStringView Neutral = u" \r\n\t\v\u2018\u2019\u201D\u201C\u25CF\u2605\u263B";
    // Has to come before the table: U+2605 and U+263B are neutral but lie between 0x2600 and
    // 0x26FF. Combining marks are neutral, too, so that they don't part from their letter.
    if (Neutral.contains(character) || (c >= 0x300 && c <= 0x36F))
        return Script::Neutral;
    // The stretch from 0xD800 takes in all surrogates, so both halves of a pair get the same
    // answer and are never split. What lies between 0xF01F and 0xF100 is left out and counts as
    // Other.
    static constexpr ushort ranges[][2] = { { 0x02CA, 0x02CB }, { 0x2600, 0x26FF }, { 0x3000, 0x33FF },
        { 0x3400, 0x4DBF }, { 0x4E00, 0x9FFF }, { 0xAC00, 0xD7A3 }, { 0xD800, 0xF01F }, { 0xF100, 0xFAFF },
        { 0xFE20, 0xFE6F }, { 0xFF00, 0xFFEF } };
    if (c == 0x00A7 || c == 0x02C7)
        return Script::EastAsian;
    // Asked before the table, whose stretch from 0x3000 would take these two as East Asian.
    if (c == 0x300A || c == 0x300B)
        return Script::Other;
    for (const auto &[first, last] : ranges) {
        if (c >= first && c <= last)
            return Script::EastAsian;
    }
    return Script::Other;
}

}

HRESULT KVynTextStream::applyScriptLanguages()
{
    IKTextEnv *env = GetTextEnv();
    const int interfaceLanguage = _zav_GetCurrentLanguage();
    const int documentLanguage = env ? env->GetDefaultLanguage() : 0;
    // A length of 1 is just the last paragraph mark. Without an East Asian language on either side
    // there is nothing to tell apart.
    if (GetLength() <= 1 || (!_IsCjk(documentLanguage) && !_IsCjk(interfaceLanguage)))
        return S_OK;
    // The document's language goes first; that of the interface steps in only when the document's
    // isn't East Asian.
    const int eastAsian = _IsCjk(documentLanguage) ? documentLanguage : interfaceLanguage;

    const QString text = GetTextBuffer();
    bool isEastAsian = false; // goes on from run to run
    for (int pos = 0; pos < text.size();) {
        KPropertyBagRef own;
        TxBeanGCPRange run;
        const HRESULT hr = GetCurChpx(LocateSpanGCP(pos), own.put(), &run);
        // An empty run wouldn't move pos on, and the loop would never end.
        if (FAILED(hr) || !run.length)
            return E_FAIL;
        pos = run.end();
        // A new bag for each run, so that nothing set for the last one gets into this one.
        KPropertyBagRef languages(getDefaultTextPropTable());
        if (own.has(Chp::Language)) {
            const int language = int(own.value(Chp::Language));
            // A run that has a language keeps it and gets at most the second one. Its script still
            // counts for neutral letters at the start of the next run.
            isEastAsian = _IsCjk(language);
            if (!own.has(Chp::AltLanguage) && language != interfaceLanguage) {
                languages.set(Chp::AltLanguage, interfaceLanguage);
                SetTextProp(run, languages.get(), TxMerge, 0, 0, nullptr);
            }
            continue;
        }
        const auto apply = [&](int from, int to) {
            // The two languages change places with the script, so each stretch knows the other one
            // as its second. Merging leaves the rest of the format alone.
            languages.set(Chp::Language, isEastAsian ? eastAsian : kEnglish);
            languages.set(Chp::AltLanguage, isEastAsian ? kEnglish : eastAsian);
            SetTextProp({ from, to - from }, languages.get(), TxMerge, 0, 0, nullptr);
        };
        // Quotes and blanks at the start belong to what follows them.
        int start = run.start;
        bool started = false;
        for (int i = run.start; i < run.end(); ++i) {
            const Script script = scriptOf(text.at(i));
            if (script == Script::Neutral)
                continue;
            const bool now = script == Script::EastAsian;
            // In a run with a quote, two Chinese letters, a blank and "abc", the quote waits for
            // what follows. At "a" the letters 0 to 3 are set as East Asian, blank included, and a
            // new stretch starts at 4.
            if (started && now != isEastAsian) {
                // Has to run before isEastAsian changes, because apply() reads it by reference and
                // this stretch still has the old script.
                apply(start, i);
                start = i;
            }
            isEastAsian = now;
            started = true;
        }
        // Sets the last stretch. A run of neutral letters alone comes here with the script of the
        // run before, or English at the start of the text.
        apply(start, run.end());
    }
    return S_OK;
}

// ------------------------------------------------------------------------------------------------------ placeholders

HRESULT KVynPlaceholderTextStream::Clone(IUnknown *, ITextStream **out)
{
    return cloneAs(this, out);
}

int KVynPlaceholderTextStream::AutoFitText()
{
    IKTextEnv *env = GetTextEnv();
    switch (GetTextHeader()) {
    case TextTypeTitle:
    case TextTypeCenterTitle: {
        constexpr double LeastTitleScale = 0.9;
        const double scale = m_frame ? m_frame->fontScale() : 0;
        // Without a scale, or with autofit for titles switched off, a title isn't fitted. If there
        // is no environment to ask, it counts as switched on.
        if (scale <= 0 || (env && !env->GetAutoFitTitle()))
            return 0;
        // A scale of 1.0 gives 2, and 0.9 or less gives 1. The small margin keeps a 0.9 that comes
        // back slightly larger from counting as above the least.
        return scale - LeastTitleScale > 0.00001 ? 2 : 1;
    }
    case TextTypeBody:
    case TextTypeCenterBody:
    case TextTypeHalfBody:
    case TextTypeQuarterBody:
        // The setting can only switch fitting off; otherwise the base class decides, also when
        // there is no environment.
        return env && !env->GetAutoFitBody() ? 0 : KVynTextStream::AutoFitText();
    case TextTypeOther:
        return KVynTextStream::AutoFitText();
    default:
        // Text of other types, such as notes, isn't fitted in placeholders.
        return 0;
    }
}

HRESULT KVynPlaceholderTextStream::ClearAutoMap()
{
    const HRESULT hr = KVynTextStream::ClearAutoMap();
    auto *frame = dynamic_cast<VynPlaceholderTextFrame *>(m_frame);
    drawing::AbstractTextFrame *followed = frame ? frame->follow() : nullptr;
    // The text that this frame follows is cleared along with it. The call is virtual, so if that
    // one is a placeholder, too, it passes the call on to the one it follows.
    if (followed && followed->textstream())
        followed->textstream()->ClearAutoMap();
    return hr;
}
