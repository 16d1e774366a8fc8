/*
 * Finishes a copied tree of shapes so that it belongs to its new document and goes on looking as
 * it did. completeCopy finds out whether source and copy lie in different documents; complete then
 * walks both trees side by side and gives the copy its own actions, tags, media, links and text.
 * Text that goes to another document passes through keepPlainLooks, which writes down what the
 * former document's fonts and default styles gave it. Partners are found by index, so both trees
 * need the same order of children.
 */
#include "vyn/model/shapes/shape_copy.h"

#include "core/base/strings.h"
#include "core/chart/chart_layer.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/format_imp.h"
#include "core/drawing/dl_values.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/shape.h"
#include "core/text/font_table.h"
#include "core/text/style_transfer.h"
#include "core/text/text_format.h"
#include "core/text/text_frame.h"
#include "core/text/text_ids.h"
#include "core/text/text_services.h"
#include "core/text/text_stream.h"
#include "vyn/model/document/document_layer.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/shapes/kept_links.h"
#include "vyn/model/slides/design_arrival.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/model/text/font_table.h"
#include "vyn/model/text/table_cell_text.h"
#include "vyn/model/text/text_fonts.h"
#include "vyn/model/text/text_frame.h"

using drawing::AbstractShape;
using zbase::tv_stdptr;

namespace {

// Plain values are set directly, while sound and hyperlink are objects and get counterparts made
// in the target presentation. A sound that can't be copied is left out without stopping the rest.
void copyAction(IKActionSettingImpl *from, IKActionSettingImpl *to, KPresentation *target)
{
    to->SetAction(from->GetAction());
    to->SetActionVerb(from->GetActionVerb());
    to->SetFlags(from->GetFlags());
    to->SetRun(from->GetRun());
    to->SetOption5(from->GetOption5());
    to->SetSlideShowName(from->GetSlideShowName());
    tv_stdptr<IKExObjAtom> sound, ownSound;
    if (SUCCEEDED(from->GetSound(sound.put()))
        && SUCCEEDED(copyMedia(target->getDataLayer(), sound.get(), ownSound.put())))
        to->SetSound(ownSound.get());
    tv_stdptr<IKHyperlink> link, own;
    tv_stdptr<IKHyperlinkMgr> links;
    // The link is created by the target's manager, so it belongs to that presentation and not to
    // the source's. An action without a link is complete at this point.
    if (FAILED(from->GetHyperlink(link.put())) || FAILED(target->hyperlinkManager(links.put()))
        || FAILED(links->Create(own.put())))
        return;
    own->SetAddress(link->GetAddress());
    own->SetSubAddress(link->GetSubAddress());
    own->SetScreenTip(link->GetScreenTip());
    own->SetTextToDisplay(link->GetTextToDisplay());
    own->SetHlinkColor(link->GetHlinkColor());
    own->SetFolHlinkColor(link->GetFolHlinkColor());
    own->SetOption(link->GetOption());
    to->SetHyperlink(own.get());
}

}

void copyActions(IKActionSettingsImpl *source, IKActionSettingsImpl *copy, KPresentation *target)
{
    for (const int kind : { IKActionSettingsImpl::MouseClick, IKActionSettingsImpl::MouseOver }) {
        tv_stdptr<IKActionSettingImpl> from, to;
        // Clicking and hovering are handled apart: if one of them can't be fetched on either side,
        // the other is still copied.
        if (SUCCEEDED(source->GetItem(kind, from.put())) && SUCCEEDED(copy->GetItem(kind, to.put())))
            copyAction(from.get(), to.get(), target);
    }
}

namespace {

/// Where a copy lies.
struct Place {
    KPresentation *presentation;
    bool isForeign; ///< to its source
    bool isOfStrangers; ///< that source
    QStringList macros {}; ///< that came along with its page
};

void copyActionsTo(const Place &place, IKActionSettingsImpl *source, IKActionSettingsImpl *copy)
{
    copyActions(source, copy, place.presentation);
    // A second pass over the finished copy, for foreign copies alone: within one document macro
    // names keep their meaning and nothing needs a mark.
    for (const int kind : { IKActionSettingsImpl::MouseClick, IKActionSettingsImpl::MouseOver }) {
        tv_stdptr<IKActionSettingImpl> action;
        if (!place.isForeign || FAILED(copy->GetItem(kind, action.put())))
            continue;
        // The name is rewritten with the macros that came along, since the same name could mean
        // another macro in this document.
        if (action->GetAction() == RunMacro)
            action->SetRun(wstr(guestMacro(toQString(action->GetRun()), place.macros)));
        // Only items that do something get the mark; those with NoAction stay as they are.
        if (place.isOfStrangers && action->GetAction() > NoAction)
            action->SetOfGuest(1);
    }
}

void copyShapeActions(const AbstractShape *source, AbstractShape *copy, const Place &place)
{
    const auto data = zbase::queryInterface<IKPresClientData>(const_cast<AbstractShape *>(source)->GetClientData());
    tv_stdptr<IKActionSettingsImpl> actions, own;
    // Without actions at the source the function ends before createActionSettings, so the copy
    // gets no empty record.
    if (!data || FAILED(data->getActionSettings(actions.put())))
        return;
    IKPresClientData *kept = presClientData(place.presentation, copy);
    if (kept && SUCCEEDED(kept->createActionSettings(own.put(), 1)))
        copyActionsTo(place, actions.get(), own.get());
}

/// Records of another store would live on, but nobody could undo what happens to them.
void adoptObjects(AbstractShape *copy, KPresentation *target)
{
    tv_stdptr<IKTags> tags, own;
    // Only S_OK will do for the source's tags; another success code such as S_FALSE means no
    // copying. The new set is filled completely before it replaces the one the copy came with.
    if (copy->GetTags(tags.put(), 0) == S_OK && SUCCEEDED(_Dg_CreateTags(target->getGlobalData(), own.put()))) {
        for (int i = 0; i < tags->count(); ++i)
            own->setValue(tags->nameAt(i), tags->valueAt(i));
        copy->setTags(own.get());
    }
    tv_stdptr<IKExObjAtom> media;
    if (copy->media() && SUCCEEDED(copyMedia(target->getDataLayer(), copy->media(), media.put())))
        copy->setMedia(media.get());
}

void adoptKeptLinks(const AbstractShape *source, AbstractShape *copy, KPresentation *target)
{
    VynDocumentLayer *former = getDocumentLayer(source);
    tv_stdptr<IKDrawingDataMgr> there, here;
    // Both picture stores are needed to tell where links led and where they lead now. If the
    // source has no document or either store can't be had, the links stay unchanged.
    if (!former || FAILED(former->getPresentation()->getDrawingDataManager(there.put())) || FAILED(target->getDrawingDataManager(here.put())))
        return;
    const drawing::LinkFolder &from = drawing::linkFolderOf(there->pictureStore());
    drawing::LinkFolder &to = drawing::linkFolderOf(here->pictureStore());
    if (copy->media() || copy->isOleObjectShape())
        to.setHoldsOwnFiles(false);
    KeptLinks::between(from, to).changeIn(copy);
}

/// Formats of plain text that people see at once.
constexpr uint32_t kCharacterLook[] = { Chp::FontSize, Chp::FontLatin, Chp::FontAsian, Chp::FontComplex, Chp::Bold, Chp::Italic,
    Chp::Kerning, Chp::TextColor };
// keepPlainLook compares these ids and those above one by one. An id whose value is a pointer to
// an object also needs a case in isSameValue, or equal looks would count as different.
constexpr uint32_t kParagraphLook[] = { Pap::Alignment, Pap::RightToLeft, Pap::LeftIndent, Pap::FirstIndent, Pap::LineSpacing,
    Pap::SpaceBefore, Pap::SpaceAfter, Pap::ListType, Pap::BulletChar };

bool isSameValue(uint32_t id, ZVALUE a, ZVALUE b)
{
    // Most values are compared as they are. A text colour is a pointer to a fill, so two documents
    // hold different pointers for the same colour; these are compared by fill type and colour. If
    // either is null, both must be.
    if (id != Chp::TextColor || !a || !b)
        return a == b;
    const auto fillOf = [](ZVALUE value) { return dynamic_cast<const drawing::DlFill *>(reinterpret_cast<IUnknown *>(value)); };
    const drawing::DlFill *one = fillOf(a), *other = fillOf(b);
    return one && other && one->inner().type() == other->inner().type() && one->inner().color() == other->inner().color();
}

/// The looks of the same letters in both, as long as they have one.
template <class See> void eachLook(KTextStreamBase *source, KTextStreamBase *copy, See &&see)
{
    TxBeanGCPRange run;
    // The source's runs set the pace, and the copy is looked at only where each run begins. After
    // a run covering 0 to 5 the next look is at 5. A run of length 0 ends the loop, which
    // otherwise would never move on.
    for (int at = 0; at < source->GetLength(); at = run.end()) {
        tv_stdptr<KTextFontBase> was, is;
        if (FAILED(source->GetCurTextFont(source->LocateSpanGCP(at), was.put(), &run)) || !run.length
            || FAILED(copy->GetCurTextFont(copy->LocateSpanGCP(at), is.put(), nullptr)))
            return;
        see(run, was.get(), is.get());
    }
}

/// Letters keep what they had of one kind, such as their size, where it would be another in the copy.
void keepLetters(uint32_t id, KTextStreamBase *source, KTextStreamBase *copy)
{
    eachLook(source, copy, [&](const TxBeanGCPRange &run, KTextFontBase *was, KTextFontBase *is) {
        const ZVALUE value = was->GetPropA(id, nullptr);
        // Values of zero or less count as not given. Equal ones are skipped too, so the copy gets
        // direct formats only where its look would change.
        if (int(value) <= 0 || value == is->GetPropA(id, nullptr))
            return;
        zav::KPropertyBagRef own(getDefaultTextPropTable());
        own.set(id, value);
        // The bag holds a single property and is merged, so the other formats of the run survive.
        copy->SetTextProp(run, own.get(), TxMerge, 0, 0, nullptr);
    });
}

/// The design of the copy's page may name the same font and mean another one.
void keepThemeFonts(KTextStreamBase *source, IPresentation *from, KTextStreamBase *copy, IPresentation *to)
{
    const auto theirs = fontTableOf(from), own = fontTableOf(to);
    const auto *fonts = dynamic_cast<KFontTable *>(own.get());
    // If no fonts were brought to the target, or its table is of another kind, there is nothing to
    // tell apart.
    if (!fonts || fontsBroughtTo(to) == TxEmbeddedFonts::none())
        return;
    // Lives until the function ends, so that the lookups below run with the fonts of the source's
    // presentation in use.
    const TxEmbeddedFonts::Use brought(fontsBroughtTo(from));
    eachLook(source, copy, [&](const TxBeanGCPRange &run, KTextFontBase *was, KTextFontBase *is) {
        for (const uint32_t slot : { Chp::FontLatin, Chp::FontAsian, Chp::FontComplex }) {
            const auto nameIn = [slot](KTextFontBase *font, KTextStreamBase *text, IKFontTable *table) {
                const int id = int(font->GetPropA(slot, nullptr));
                TxFontFamilyName family;
                // Only references to theme fonts are resolved to a name. A font that the text
                // names directly gives an empty string and is passed over below.
                return TxThemeFont::isReference(id) && SUCCEEDED(table->GetAt(_TxFontFamilyParse(id, _GetFontScheme(text), table, font->GetLanguageID()), &family)) ? family.name() : QString();
            };
            const QString name = nameIn(was, source, theirs.get());
            // A font is pinned only if the source got it from its theme, the copy's theme leads to
            // another name, and nameHere() gives something other than that name. Otherwise the
            // reference stays, and the text goes on following its theme.
            if (name.isEmpty() || nameIn(is, copy, own.get()) != name || fonts->nameHere(name) == name)
                continue;
            zav::KPropertyBagRef kept(getDefaultTextPropTable());
            kept.set(slot, fontIdOf(own.get(), name));
            copy->SetTextProp(run, kept.get(), TxMerge, 0, 0, nullptr);
        }
    });
}

/// What a presentation says for all plain texts.
struct PlainStyle {
    tv_stdptr<IKFontTable> fonts;
    // Stays null if the presentation has no default styles; lookOf then works with its base values
    // alone. It is a bare pointer that outlives the local reference to the styles, so use it only
    // while the presentation is there.
    zav::KStyleSheet *sheet = nullptr;

    explicit PlainStyle(IPresentation *presentation)
    {
        tv_stdptr<IKTextInShapeStyles> styles;
        presentation->getFontTable(fonts.put());
        if (SUCCEEDED(presentation->getDefaultTextStyles(styles.put())))
            styles->GetStyleSheet(TextTypeOther, &sheet);
    }
};

/// What a text doesn't say, its document says for all plain texts. In another one it goes on looking as it did.
void keepPlainLook(const PlainStyle &before, VynTextFrame *to, const PlainStyle &now)
{
    const VynIndividualShape *placeholder = asPlaceholder(dynamic_cast<AbstractShape *>(to->getParent()));
    ISlideBase *page = to->getSlideBase();
    const bool isMaster = page && page->isMasterKind() && !page->canFollowMasterBackground();
    auto *text = dynamic_cast<KTextStreamBase *>(to->textstream());
    // Placeholders are left out, as they don't take their looks from the plain style alone.
    // Headers and footers on a master are the exception.
    if (!text || !page || (placeholder && !(isMaster && isHeaderFooterType(placeholder->placeholderType()))))
        return;
    QList<zav::KStyleSheet *> nearer = to->getTextStyleSheets();
    // The default sheet is the weakest and so stands last. Without it the list holds just what is
    // said nearer to the text, which must not be overwritten.
    if (!nearer.isEmpty() && nearer.last() == to->getDefaultTextStyleSheet())
        nearer.removeLast();
    // One object serves both looks, so a colour that neither document names is the same pointer in
    // each and counts as equal.
    const auto usualInk = zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(drawing::Color(drawing::Color::Text1))));
    const auto lookOf = [&](const PlainStyle &plain, int level, bool isPara, const auto &ids) {
        const zav::KStyle *style = plain.sheet ? plain.sheet->level(level, isPara) : nullptr;
        zav::KPropertyBagRef look(isPara ? getDefaultParaPropTable() : getDefaultTextPropTable());
        if (!isPara) {
            // Base values for what the plain style leaves open. If one document says nothing about
            // size and the other does, TxDefaultFontSize is compared with the other's size, not a
            // gap.
            look.set(Chp::FontSize, TxDefaultFontSize);
            look.set(Chp::FontLatin, TxThemeFont::MinorLatin);
            look.set(Chp::FontAsian, TxThemeFont::MinorAsian);
            look.set(Chp::FontComplex, TxThemeFont::MinorComplex);
            look.set(Chp::TextColor, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(usualInk.get())));
        }
        for (const uint32_t id : ids) {
            int isMissing = 0;
            // isMissing tells a property that isn't there from one whose value is 0, so a stated 0
            // still replaces the base value.
            const ZVALUE value = getPropBagValue(style ? style->bag() : nullptr, id, &isMissing);
            if (!isMissing)
                look.set(id, value);
        }
        // Font ids mean something only within their table. Both looks are brought to the table of
        // the copy's frame, so that they can be compared and the former id can be stored there.
        if (!isPara)
            renumberCharacters(look, { plain.fonts.get() }, { to->getFontTable() });
        return look;
    };
    const auto keep = [&](int level, bool isPara, const auto &ids) {
        const zav::KPropertyBagRef was = lookOf(before, level, isPara, ids), is = lookOf(now, level, isPara, ids);
        for (const uint32_t id : ids) {
            const bool isSaid = std::any_of(nearer.begin(), nearer.end(), [&](const zav::KStyleSheet *sheet) {
                const zav::KStyle *style = sheet->level(level, isPara);
                return style && style->bag()->ownValue(id);
            });
            // Only a value that no nearer sheet states and that differs between the two documents
            // needs writing. A size of 18 before and 24 now is stored as 18 at this level of the
            // text's own styles.
            if (isSaid || isSameValue(id, was.value(id), is.value(id)))
                continue;
            // Created at the first difference, so a text that looks the same in both documents
            // gets no styles of its own.
            if (!text->GetTextBoxStyles())
                text->CreateTextBoxStyles(_zav_GetDataLayer(text), 0);
            if (auto *styles = dynamic_cast<KTextInShapeStyles *>(text->GetTextBoxStyles()))
                styles->ensureSheet(TextTypeOther)->ensureLevel(level, isPara)->setProperty(id, was.value(id));
        }
    };
    QMap<int, bool> levels;
    // Only levels that occur in the text are dealt with, each once: paragraphs at levels 0, 1 and
    // 0 give two rounds.
    text->_GetParasOutline({ 0, text->GetLength() }, levels);
    for (const int level : levels.keys()) {
        keep(level, false, kCharacterLook);
        keep(level, true, kParagraphLook);
    }
}

void adoptText(KTextStreamBase *source, const drawing::AbstractTextFrame *from, drawing::AbstractTextFrame *frame)
{
    // The stream that came with the copy has to go first, so that ensureTextStream() makes a new
    // one for the data to be copied into.
    frame->dropTextStream();
    source->CopyDataTo(dynamic_cast<KTextStreamBase *>(frame->ensureTextStream()));
    const auto *plain = dynamic_cast<const VynTextFrame *>(from);
    auto *copy = dynamic_cast<VynTextFrame *>(frame);
    // Has to follow the copying of the data, because it compares the two texts position by
    // position.
    if (plain && copy)
        keepPlainLooks(plain, copy);
}

/// Copied runs lead where their originals lead, but each text changes its own links.
void renewLinks(KTextStreamBase *text, const Place &place)
{
    tv_stdptr<IKTxReadIterator> links;
    TxBeanGCPRange piece;
    if (!text || FAILED(text->CreateReadIterator(links.put())))
        return;
    for (HRESULT hr = links->MoveTo(0); SUCCEEDED(hr); hr = links->MoveTo(piece.end())) {
        tv_stdptr<IUnknown> leads;
        tv_stdptr<IKActionSettingsImpl> own;
        // An empty piece would leave MoveTo(piece.end()) at the same place for ever, so it ends
        // the loop.
        if (FAILED(links->GetInteraction(&piece, leads.put())) || piece.length <= 0)
            return;
        const auto actions = zbase::queryInterface<IKActionSettingsImpl>(leads.get());
        // A piece without actions is simply skipped; the loop still moves to its end.
        if (!actions || FAILED(place.presentation->createActionSettings(own.put())))
            continue;
        // Each piece gets a record of its own, filled by the same function as shape actions, so
        // foreign macros and marks are treated alike in both.
        copyActionsTo(place, actions.get(), own.get());
        zav::KPropertyBagRef bag(getDefaultTextPropTable());
        bag.set(Chp::Actions, reinterpret_cast<ZVALUE>(static_cast<IUnknown *>(own.get())));
        text->SetTextProp(piece, bag.get(), TxMerge, 0, 0, nullptr);
    }
}

void complete(const AbstractModel *source, AbstractModel *copy, const Place &place)
{
    if (const auto *from = dynamic_cast<const AbstractShape *>(source)) {
        auto *to = dynamic_cast<AbstractShape *>(copy);
        copyShapeActions(from, to, place);
        if (place.isForeign) {
            adoptObjects(to, place.presentation);
            adoptKeptLinks(from, to, place.presentation);
            if (chart::KCTChartLayer *chart = chart::chartOf(to))
                chart->nameFonts();
            markKeptMacros(to, place.macros);
        }
        if (place.isForeign && to->isControlShape())
            markGuestControl(to, place.macros);
    }
    if (auto *content = place.isForeign ? dynamic_cast<IArrivingContent *>(copy) : nullptr)
        content->arrived();
    const auto *from = dynamic_cast<const drawing::AbstractTextFrame *>(source);
    auto *to = dynamic_cast<drawing::AbstractTextFrame *>(copy);
    auto *text = dynamic_cast<KTextStreamBase *>(from ? from->textstream() : nullptr);
    // A copy within the same document keeps the text it came with. Across documents the stream is
    // replaced, so renewLinks has to come after this and fetch the stream anew; on the old one its
    // work would be lost.
    if (place.isForeign && text && to)
        adoptText(text, from, to);
    if (text && to)
        renewLinks(dynamic_cast<KTextStreamBase *>(to->textstream()), place);
    // Stops at the shorter of the two lists, so children without a partner are left as they are.
    for (int i = 0; i < source->getChildCount() && i < copy->getChildCount(); ++i)
        complete(source->children()[size_t(i)], copy->children()[size_t(i)], place);
}

/// Empty where the shape comes without its page.
QStringList macrosAlong(const AbstractModel *source, const AbstractModel *copy)
{
    ISlideBase *from = getSlideBase(source), *to = getSlideBase(copy);
    // Macros came along only if both pages carry the same mark and it isn't empty. Two pages
    // without a mark are not taken for a match.
    const QByteArray macros = from && to ? markOfMacros(to) : QByteArray();
    return !macros.isEmpty() && macros == markOfMacros(from) ? macroNames(to) : QStringList();
}

std::function<void(AbstractShape *, AbstractShape *)> &copyWatcher()
{
    // One watcher serves the whole program; setting another replaces it, and an empty function
    // switches watching off, as completeCopy tests it before the call.
    static std::function<void(AbstractShape *, AbstractShape *)> watcher;
    return watcher;
}

}

void setCopyWatcher(std::function<void(AbstractShape *source, AbstractShape *copy)> watcher) { copyWatcher() = std::move(watcher); }

void completeCopy(const AbstractModel *source, AbstractModel *copy)
{
    // Outside of its group a shape keeps the fill that the group laid over it.
    auto *shape = dynamic_cast<AbstractShape *>(copy), *original = const_cast<AbstractShape *>(dynamic_cast<const AbstractShape *>(source));
    // The fill is worked out from the original, which still has its group to ask. This comes
    // before the search for a document, so copies outside of one get their fill as well.
    if (shape && !shape->isChildShape() && !shape->fill().isNull() && shape->fill().type() == drawing::FillGroup)
        shape->setFill(Imp_Helper::GetFillFormatImp(original)->_getFill(original));
    VynDocumentLayer *document = getDocumentLayer(copy);
    if (!document)
        return;
    VynDocumentLayer *former = getDocumentLayer(source);
    // A source without a document counts as foreign too, but not as coming from strangers, since
    // there is no presentation to judge by.
    const bool isForeign = former != document;
    // The name is needed though nothing reads it: the object has to live until complete() is done,
    // so that texts are handled with the source's fonts in use.
    const TxEmbeddedFonts::Use brought(former ? fontsBroughtTo(former->getPresentation()) : TxEmbeddedFonts::inUse());
    complete(source, copy, { static_cast<KPresentation *>(document->getPresentation()), isForeign,
        isForeign && former && isFromStrangers(former->getPresentation(), document->getPresentation()), isForeign ? macrosAlong(source, copy) : QStringList() });
    // Called once for the topmost pair, after all its children are complete, and not for each
    // child.
    if (shape && original && copyWatcher())
        copyWatcher()(original, shape);
}

void keepPlainLooks(const AbstractModel *source, AbstractModel *copy)
{
    const auto *from = dynamic_cast<const VynTextFrame *>(source);
    auto *to = dynamic_cast<VynTextFrame *>(copy);
    VynDocumentLayer *old = from ? getDocumentLayer(source) : nullptr, *own = to ? getDocumentLayer(copy) : nullptr;
    if (old && own) {
        auto *text = dynamic_cast<KTextStreamBase *>(from->textstream()), *copied = dynamic_cast<KTextStreamBase *>(to->textstream());
        if (text && copied)
            keepLetters(Chp::Language, text, copied); // dates, too
        // Comes before the plain look is kept, since it compares the letters of both texts as they
        // result from their own documents.
        if (text && copied)
            keepThemeFonts(text, old->getPresentation(), copied, own->getPresentation());
        if (text && copied && dynamic_cast<VynObjTableTextFrame *>(to) && slideSize(old->getPresentation()) != slideSize(own->getPresentation()))
            keepLetters(Chp::FontSize, text, copied); // those of cells come from masters, and whoever copies fits all to the slide
        // Runs even if one of the streams is missing; keepPlainLook checks the copy's text itself.
        keepPlainLook(PlainStyle(old->getPresentation()), to, PlainStyle(own->getPresentation()));
    }
    for (int i = 0; i < source->getChildCount() && i < copy->getChildCount(); ++i)
        keepPlainLooks(source->children()[size_t(i)], copy->children()[size_t(i)]);
}

// For a page that has changed presentations without a source tree beside it. With no second text
// to compare letters with, only the difference between the two plain styles is written down, for
// each text frame below the page.
void keepPlainLooks(AbstractModel *page, KPresentation *source, KPresentation *target)
{
    if (auto *text = dynamic_cast<VynTextFrame *>(page))
        keepPlainLook(PlainStyle(source), text, PlainStyle(target));
    for (int i = 0; i < page->getChildCount(); ++i)
        keepPlainLooks(page->children()[size_t(i)], source, target);
}
