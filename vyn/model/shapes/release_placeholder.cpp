/*
 * Turns looks that a shape inherits into looks of its own. releasePlaceholder walks up the chain
 * of follow(), writes geometry, style, fill, outline, effects and text formats into the shape and
 * removes the placeholder value last. handOnLook does less: it passes on what one placeholder has,
 * where its follower is silent. takeLettersOfPrompts and takeLookOfPrompt read formats from prompt
 * texts instead and write them as styles of the master or of the shape. What is inherited has to
 * be read before the tie to the placeholder is cut.
 */
#include "vyn/model/shapes/release_placeholder.h"

#include "core/drawing/theme.h"
#include "core/text/text_frame.h"
#include "core/text/text_stream.h"
#include "core/text/text_styles.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"

#include <algorithm>
#include <optional>

using drawing::AbstractTextFrame;

/// The formats in force for each level become the text's own list styles.
static void ownTextStyles(AbstractTextFrame *frame, KTextStreamBase *text)
{
    struct Level {
        int level;
        bool isPara;
        zav::KPropertyBagRef bag;
        std::optional<TxListEntry> list;
    };
    std::vector<Level> levels;
    const QList<zav::KStyleSheet *> sheets = frame->getTextStyleSheets(); // the strongest first
    // Two rounds per level: an even i is the paragraph half, an odd i the character half, so i = 5
    // stands for the characters of level 2. The bound takes in both halves of TxMaxLevel.
    for (int i = 0; i <= TxMaxLevel * 2 + 1; ++i) {
        Level own { i / 2, i % 2 == 0, zav::KPropertyBagRef(i % 2 ? getDefaultTextPropTable() : getDefaultParaPropTable()), {} };
        // Merging goes from the weakest sheet to the strongest, so a stronger one overwrites what
        // a weaker one put into the bag. The list entry follows the same order: the last sheet
        // that has one wins.
        for (auto sheet = sheets.rbegin(); sheet != sheets.rend(); ++sheet) {
            const zav::KStyle *style = *sheet ? (*sheet)->level(own.level, own.isPara) : nullptr;
            if (!style)
                continue;
            mergePropertyBags(style->bag(), own.bag.get());
            if (style->list())
                own.list = *style->list();
        }
        levels.push_back(std::move(own));
    }
    // The text gets its styles only after all levels are gathered, so the loop above sees the
    // formats as they were. If this fails, nothing is written.
    if (FAILED(text->CreateTextBoxStyles(_zav_GetDataLayer(text), 0)))
        return;
    zav::KStyleSheet *sheet = static_cast<KTextInShapeStyles *>(text->GetTextBoxStyles())->ensureSheet(TextTypeOther);
    for (const Level &own : levels) {
        zav::KStyle *style = sheet->ensureLevel(own.level, own.isPara);
        style->SetPropertyBag(own.bag.get());
        if (own.list)
            style->setList(*own.list);
    }
}

static void ownArrangement(AbstractTextFrame *frame)
{
    // Each getter yields the value in force and the setter stores it in the frame itself, so it
    // stays once the placeholder is gone. OWN(AutoFit, autoFit) stands for
    // frame->setAutoFit(frame->autoFit()).
    frame->setTextInset(frame->textInset());
#define OWN(Name, getter) frame->set##Name(frame->getter())
    OWN(TextAnchorType, textAnchorType);
    OWN(TextAnchorCenter, textAnchorCenter);
    OWN(VerticalType, verticalType);
    OWN(TextWrap, textWrap);
    OWN(AutoFit, autoFit);
    OWN(Column, column);
    OWN(ColumnSpacing, columnSpacing);
    OWN(TextFrameRotation, textFrameRotation);
    OWN(UpRight, upRight);
#undef OWN
}

/// The style as such: only it knows the colour that lines and fills of the theme get.
static void takeLook(const VynIndividualShape *placeholder, VynIndividualShape *follower)
{
    // What the follower has already stands. Called from the nearest placeholder outwards, this
    // lets the nearest win: once its fill is taken, hasFillProp() is true and a farther fill is
    // passed over.
    if (follower->style().isNull())
        follower->setStyle(placeholder->style());
    if (placeholder->hasFillProp() && !follower->hasFillProp())
        follower->setFill(placeholder->fill());
    if (!placeholder->outline().isNull() && follower->outline().isNull())
        follower->setOutline(placeholder->outline());
    if (placeholder->hasEffectsProp() && !follower->hasEffectsProp())
        follower->setEffects(placeholder->effects());
}

void releasePlaceholder(VynIndividualShape *shape)
{
    if (!shape->isPlaceholder())
        return;
    shape->synTransform2dData();
    // The fetcher is asked before anything is changed, and its result is stored only if the shape
    // has no geometry itself.
    const drawing::Geometry2D geometry = shape->geometryFetcher();
    if (geometry.hasGeometry2DData() && !shape->hasGeometry2D())
        shape->setGeometry2D(geometry);
    // A style hides what lies above it.
    for (const VynIndividualShape *place = shape->follow(); place && shape->style().isNull(); place = place->follow())
        takeLook(place, shape);
    AbstractTextFrame *frame = shape->textFrame();
    if (auto *text = frame ? dynamic_cast<KTextStreamBase *>(frame->ensureTextStream()) : nullptr) {
        // Arrangement and styles are read through the frame while the shape still is a
        // placeholder; later there would be nothing to inherit from.
        ownArrangement(frame);
        ownTextStyles(frame, text);
    }
    shape->setLock(drawing::LockGroup, false); // only places of the layout stay apart
    // This has to stay the last step, because the ones above still need what the shape gets as a
    // placeholder.
    shape->removePlaceholderValue();
}

static void handOnTextStyles(AbstractTextFrame *from, AbstractTextFrame *frame)
{
    // Only the frame's own sheet counts here, not the whole chain that ownTextStyles merges.
    // Without such a sheet there is nothing to hand on.
    const zav::KStyleSheet *said = from ? from->getTextFrameStyleSheet() : nullptr;
    auto *text = said && frame ? dynamic_cast<KTextStreamBase *>(frame->ensureTextStream()) : nullptr;
    // Styles the follower already has are kept and filled up; they are created only where there
    // are none.
    if (!text || (!text->GetTextBoxStyles() && FAILED(text->CreateTextBoxStyles(_zav_GetDataLayer(text), 0))))
        return;
    zav::KStyleSheet *sheet = static_cast<KTextInShapeStyles *>(text->GetTextBoxStyles())->ensureSheet(TextTypeOther);
    for (int i = 0; i <= TxMaxLevel * 2 + 1; ++i) {
        const zav::KStyle *style = said->level(i / 2, i % 2 == 0);
        if (!style)
            continue;
        zav::KStyle *own = sheet->ensureLevel(i / 2, i % 2 == 0);
        zav::KPropertyBagRef bag(i % 2 ? getDefaultTextPropTable() : getDefaultParaPropTable());
        // The placeholder's bag goes in first and the follower's second, so the follower's values
        // win. With size 24 and bold above and size 18 below, the result is size 18 and bold.
        for (const zav::KStyle *each : { style, static_cast<const zav::KStyle *>(own) })
            mergePropertyBags(each->bag(), bag.get());
        own->SetPropertyBag(bag.get());
        if (style->list() && !own->list())
            own->setList(*style->list());
    }
}

void handOnLook(VynIndividualShape *placeholder, VynIndividualShape *follower)
{
    follower->synTransform2dData();
    const drawing::Geometry2D form = placeholder->geometryFetcher();
    if (form.hasGeometry2DData() && !follower->geometry2D().hasGeometry2DData())
        follower->setGeometry2D(form);
    takeLook(placeholder, follower);
    AbstractTextFrame *from = placeholder->textFrame(), *frame = follower->textFrame();
    handOnTextStyles(from, frame);
    // Both tests ask whether the anchor is set on the frame itself: an anchor the placeholder
    // merely inherits isn't passed on, and one the follower has isn't replaced.
    if (from && frame && from->testTextAnchorType() && !frame->testTextAnchorType())
        frame->setTextAnchorType(from->textAnchorType());
}

/// The letters and paragraph of each level of a text; f(level, letters, paragraph).
template <class F> static void eachLevel(const TxData &prompt, F f)
{
    // Runs on as the position where the current paragraph begins, so the letters passed on are
    // those of its first span. Paragraphs of lengths 6 and 4 are looked up at 0 and 6. If two
    // share a level, f is called for both and the later one can overwrite the earlier.
    int start = 0;
    for (const TxPara &paragraph : prompt.paras) {
        f(std::clamp(int(paragraph.pap.value(Pap::Level)), 0, TxMaxLevel), prompt.spans.at(prompt.spanAt(start)).chp, paragraph.pap);
        start += paragraph.length;
    }
}

/// Dates and footers that say nothing on the master get LibreOffice's own letters. The number beside them keeps the design's.
static void takeLettersOfNumber(ISlideBase *master)
{
    // Gives the character style of level 0 from the placeholder's own text styles, creating that
    // level if need be, or null if the placeholder, its text or its styles are missing.
    const auto lettersOf = [master](PlaceholderType type) {
        const VynIndividualShape *shape = GetPlaceholderShape(master, type);
        auto *frame = shape ? const_cast<AbstractTextFrame *>(shape->textFrame()) : nullptr;
        auto *text = frame ? dynamic_cast<KTextStreamBase *>(frame->textstream()) : nullptr;
        auto *styles = text ? static_cast<KTextInShapeStyles *>(text->GetTextBoxStyles()) : nullptr;
        return styles ? styles->ensureSheet(TextTypeOther)->ensureLevel(0, false) : nullptr;
    };
    constexpr int ItsSize = 14 * 20;
    const zav::KStyle *number = lettersOf(PlaceholderSlideNumber);
    for (const PlaceholderType type : { PlaceholderDate, PlaceholderFooter }) {
        zav::KStyle *own = number ? lettersOf(type) : nullptr;
        // A size of exactly 280 is the sign that the design said nothing. The whole bag is
        // replaced then, not just the size; any other size leaves the style alone.
        if (own && int(getPropBagValue(own->bag(), Chp::FontSize)) == ItsSize)
            own->SetPropertyBag(number->bag());
    }
}

void takeLettersOfPrompts(ISlideBase *master)
{
    takeLettersOfNumber(master);
    auto *styles = dynamic_cast<KTextInShapeStyles *>(master->getMasterDataLink());
    for (const auto &[kind, type] : { std::pair(PlaceholderTitle, TextTypeTitle), { PlaceholderBody, TextTypeBody } }) {
        const VynIndividualShape *shape = styles ? GetPlaceholderShape(master, kind) : nullptr;
        const AbstractTextFrame *frame = shape ? shape->textFrame() : nullptr;
        const auto *prompt = frame ? dynamic_cast<const KTextStreamBase *>(const_cast<AbstractTextFrame *>(frame)->textstream()) : nullptr;
        zav::KStyleSheet *sheet = prompt ? styles->ensureSheet(type) : nullptr;
        // A master that already has paragraph or character formats at level 0 keeps its sheet
        // untouched. The test comes before the loop below, which creates levels itself.
        if (!sheet || sheet->level(0, true) || sheet->level(0, false))
            continue;
        eachLevel(prompt->data(), [&](int level, const zav::KPropertyBagRef &letters, const zav::KPropertyBagRef &) {
            for (const uint32_t id : { Chp::FontSize, Chp::Bold, Chp::FontLatin }) {
                // Only what the prompt's letters state is taken over; a missing format leaves the
                // master's level as it is.
                if (letters.has(id))
                    sheet->ensureLevel(level, false)->setProperty(id, letters.value(id));
            }
        });
    }
}

void takeLookOfPrompt(VynIndividualShape *shape)
{
    const auto promptOf = [](const VynIndividualShape *place) -> const KTextStreamBase * {
        auto *frame = const_cast<AbstractTextFrame *>(place->textFrame());
        const auto *text = frame ? dynamic_cast<const KTextStreamBase *>(frame->textstream()) : nullptr;
        // A prompt counts only if it has more than one character and its first span names a font
        // size; otherwise the search goes on one placeholder further up.
        return text && text->GetTextBuffer().size() > 1 && text->data().spans.first().chp.has(Chp::FontSize) ? text : nullptr;
    };
    const VynIndividualShape *place = shape->follow();
    while (place && !promptOf(place))
        place = place->follow();
    AbstractTextFrame *frame = shape->textFrame();
    if (!place || !frame)
        return;
    const KTextStreamBase *prompt = promptOf(place);
    auto *from = const_cast<AbstractTextFrame *>(place->textFrame());
    // If any sheet has paragraph formats at level 0, the design speaks through its styles, and the
    // prompt's formats must not cover them.
    for (const zav::KStyleSheet *sheet : from->getTextStyleSheets()) {
        const zav::KStyle *style = sheet ? sheet->level(0, true) : nullptr;
        if (style && !isPropertyBagEmpty(style->bag()))
            return;
    }
    auto *text = dynamic_cast<KTextStreamBase *>(frame->ensureTextStream());
    if (!text || FAILED(text->CreateTextBoxStyles(_zav_GetDataLayer(text), 0)))
        return;
    zav::KStyleSheet *sheet = static_cast<KTextInShapeStyles *>(text->GetTextBoxStyles())->ensureSheet(TextTypeOther);
    eachLevel(prompt->data(), [&](int level, zav::KPropertyBagRef letters, zav::KPropertyBagRef paragraph) {
        // The level is already given by the style these formats go into, and the list id belongs
        // to the prompt's own paragraph. The language is left out below as well, so that new text
        // isn't tied to that of the prompt.
        for (const uint32_t id : { Pap::Level, Pap::ListId })
            paragraph.remove(id);
        for (const uint32_t id : { Chp::Language, Chp::AltLanguage })
            letters.remove(id);
        sheet->ensureLevel(level, true)->SetPropertyBag(paragraph.get());
        sheet->ensureLevel(level, false)->SetPropertyBag(letters.get());
    });
    // Inset and anchor come from the same placeholder as the prompt, and are set only when its
    // formats were taken.
    frame->setTextInset(from->textInset());
    frame->setTextAnchorType(from->textAnchorType());
}
