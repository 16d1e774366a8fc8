/*
 * Writes what a presentation adds to the markup of a shape or a run of text: its placeholder, its
 * medium and its actions, with the relationships they need. PageNames has to know the pages before
 * links are written, as it turns slide numbers into parts and ids. Markup kept from the file is
 * used again while it agrees with the model, and made anew otherwise. A context without a package
 * serves comparison, where links to slides go out as bare numbers or none.
 */
#include "modules/pptxrw/write_host.h"

#include "core/base/files.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/picture_store.h"
#include "core/drawing/shape.h"
#include "core/store/raw_parts.h"
#include "core/text/text_frame.h"
#include "modules/pptxrw/kept.h"
#include "modules/pptxrw/media_parts.h"
#include "modules/pptxrw/outside_targets.h"
#include "modules/pptxrw/words.h"
#include "vyn/io/export/draw_util.h"
#include "vyn/model/document/document_queries.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/page_origin.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_layer.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_versions.h"
#include "vyn/model/slides/titles.h"
#include "vyn/model/text/text_fields.h"
#include "vyn/tables/styles/table_style.h"
#include "vyn/view/images/slide_image_generator.h"

#include <QUrl>

namespace pptxrw {

using namespace drawing;
using zbase::tv_stdptr;

// Files a page under up to three keys: itself, its slide number and the place it was read from.
// Inserting it again replaces its entry in m_pages, which is where the lookups below end.
void PageNames::insert(ISlideBase *page, const Page &place)
{
    m_pages[page] = place;
    int id = 0;
    // Numbers are cut to the bits of the mask, so whoever asks findSlide must cut them the same
    // way, as slideId and linkAction do.
    if (page->getCategory() == CategorySlide && SUCCEEDED(page->getSlideId(&id)))
        m_slides.insert(id & int(SlideNumberMask), page);
    if (const auto &origin = page->getSlideLayer()->origin())
        m_origins.emplace(std::pair { origin->package.get(), origin->part }, page);
}

const PageNames::Page *PageNames::findOrigin(const opc::Package *package, const QString &part) const
{
    const auto at = m_origins.find({ package, part });
    return at == m_origins.end() ? nullptr : find(at->second);
}

const PageNames::Page *PageNames::find(ISlideBase *page) const
{
    const auto at = m_pages.find(page);
    return at == m_pages.end() ? nullptr : &at->second;
}

const PageNames::Page *PageNames::findSlide(int number) const
{
    return find(m_slides.value(number));
}

QString PageNames::slidePart(int number) const
{
    const Page *slide = isInMemory ? nullptr : findSlide(number);
    // In memory the name is made from the number without asking whether there is such a page: 257
    // gives ppt/slides/slide257.xml, which numberInMemory turns back into 257. A 0 gives an empty
    // name there, as an unknown slide does in a file.
    return isInMemory && number ? partInMemory(number) : slide ? slide->part : QString();
}

QString WriteHost::slideAddress(int number)
{
    const SlideMark meant = markOfPlace(m_presentation, QString::number(number));
    return meant.mark.isEmpty() ? QString() : awaitedAddress(meant);
}

int WriteHost::slideId(int number, int known)
{
    if (m_pages.source || m_pages.isInMemory) // whoever writes a file sees where the slide is by then
        return known;
    const PageNames::Page *slide = m_pages.findSlide(number & int(SlideNumberMask));
    return slide ? int(slide->id) : 0;
}

void WriteHost::keepTableStyle(const objtable::TableStyle &style)
{
    tableStyles.add(style.id, style.markup);
}

IKBlipAtom *WriteHost::bulletPicture(int index)
{
    tv_stdptr<IKPicBulletMgr> bullets;
    tv_stdptr<IKBlipAtom> picture;
    if (SUCCEEDED(m_presentation->getPictureBullets(bullets.put())) && bullets)
        bullets->GetBlip(index, picture.put());
    return picture.get(); // the manager keeps it
}

/// Null: the file doesn't say it, which means any content.
static const char *typeInFile(const VynIndividualShape *shape)
{
    const PlaceholderType type = shape->placeholderType();
    const char *own = shape->placeholder()->hasType() ? kPlaceholderTypes[type] : nullptr;
    // Other programs find a place only by the name that its layout has for it.
    const VynIndividualShape *place = getSlideBase(shape)->isMasterKind() ? nullptr : asPlaceholder(shape->follow());
    const auto isText = [](PlaceholderType one) { return one == PlaceholderBody || one == PlaceholderSubtitle; };
    // Where shape and layout name two kinds of title, or one says body and the other subtitle, the
    // layout's word is written: a subtitle whose place says body goes out as body. For texts the
    // place must state its type.
    if (place && ((isTitleType(type) && isTitleType(place->placeholderType())) || (isText(type) && isText(place->placeholderType()) && place->placeholder()->hasType())))
        return kPlaceholderTypes[place->placeholderType()];
    // A body whose place in the layout states no type states none either, so that the two still
    // match; otherwise the shape's own word stands.
    return place && type == PlaceholderBody && !place->placeholder()->hasType() ? nullptr : own;
}

bool WriteHost::drawPicture(AbstractShape *shape, Fill &picture)
{
    constexpr double DotsPerTwip = 220 / TwipsPerInch, MostDots = 4096;
    const SlideImgGenerator view(m_presentation, ImageView);
    const KDrawUtil4IO drawing(shape, view.context(), KDrawUtil4IO::Frame);
    if (drawing.size().isEmpty())
        return false;
    // One scale for both sides keeps the proportions. At 220 dots per inch a shape 10 inches wide
    // takes 2200 dots; one of 30 inches would take 6600 and is brought down to 4096.
    const double scale = std::min(DotsPerTwip, MostDots / std::max(drawing.size().width(), drawing.size().height()));
    // A thin shape may round to no dots at all, so at least one is drawn each way.
    const QImage image = drawing.image((drawing.size() * scale).toSize().expandedTo({ 1, 1 }), Qt::transparent);
    const QByteArray file = packedPicture(BlipPng, image);
    if (file.isEmpty())
        return false;
    picture = Fill(FillPicture);
    picture.setBlip(Blip(createBlipAtom(BlipPng, zbase::byteSource(file)).get()));
    picture.setStretched(true);
    return true;
}

bool WriteHost::isFooterOfItsOwn(const AbstractShape *shape)
{
    const auto words = [](const VynIndividualShape *footer) {
        const AbstractTextFrame *frame = footer ? footer->AbstractShape::textFrame() : nullptr;
        AbstractTextStream *text = frame ? frame->textstream() : nullptr;
        return text ? shownText(text, { 0, text->GetLength() - 1 }) : QString();
    };
    const VynIndividualShape *own = asPlaceholder(shape);
    const PlaceholderType type = own ? own->placeholderType() : PlaceholderObject;
    // own is null for a shape that is no placeholder; its type is then neither of the two, which
    // ends the test before own is used. Without a place in the layout the other words are empty,
    // so any text shown here counts.
    return (type == PlaceholderDate || type == PlaceholderFooter) && !getSlideBase(own)->isMasterKind() && words(own) != words(own->follow());
}

bool WriteHost::writePlaceholder(xml::Writer &out, const AbstractShape *shape)
{
    const VynIndividualShape *single = asPlaceholder(shape);
    if (!single)
        return false;
    const Placeholder &placeholder = *single->placeholder();
    out.empty("p:ph");
    if (const char *type = typeInFile(single))
        out.attribute("type", type);
    if (placeholder.hasDirection())
        out.attribute("orient", placeholder.direction() == DirectionVertical ? "vert" : "horz");
    if (placeholder.hasSize())
        out.attribute("sz", kPlaceholderSizes[placeholder.size()]);
    if (placeholder.hasIndex())
        out.attribute("idx", int64_t(placeholder.index()));
    if (placeholder.hasCustomPrompt())
        out.attribute("hasCustomPrompt", true);
    return true;
}

/// p:nvPr
void WriteHost::writeApplicationProperties(dml::WriteContext &c, AbstractShape *shape)
{
    xml::Writer &out = c.xml;
    out.start("p:nvPr");
    writeAttributes(c, "nvPr");
    if (shape->hasUserDrawn())
        out.attribute("userDrawn", shape->isUserDrawn());
    // The kept place is written only for a shape that is no placeholder in the model; otherwise
    // there could be two.
    if (!writePlaceholder(out, shape))
        dml::writeKept(c, "nvPr/ph");
    IKExObjAtom *medium = shape->media();
    // A medium counts as read when the kept parts hold its present digest; one whose digest has
    // changed gets new markup. With no medium, a kept digest tells that there was one.
    const bool isAsRead = medium ? c.raw->find(QStringLiteral("nvPr/mediaDigest"), mediaUseDigest(medium)) != nullptr
                                 : !dml::hasKept(c, "nvPr/mediaDigest"); // else it was taken away
    if (isAsRead)
        dml::writeKept(c, "nvPr/media");
    else if (medium)
        writeMedia(c, medium);
    tv_stdptr<IKTags> tags;
    shape->GetTags(tags.put(), 0);
    writeCustomData(c, "nvPr/custDataLst", tags.get());
    // Of a linked one there is only something to say when it was cut.
    const bool hasNewMedium = medium && !isAsRead && (medium->data() || !mediaCutOf(medium).isWhole() || !mediaBookmarks(medium).empty());
    // The medium's kept extension goes back only while the medium is as read; the other kept
    // extensions stay whatever happened to it.
    if (hasNewMedium || (isAsRead && dml::hasKept(c, "nvPr/mediaExtension")) || dml::hasKept(c, "nvPr/extLst")) {
        out.start("p:extLst");
        if (hasNewMedium)
            writeMediaExtension(c, medium);
        else if (isAsRead)
            dml::writeKept(c, "nvPr/mediaExtension");
        dml::writeKept(c, "nvPr/extLst");
        out.end();
    }
    out.end();
}

/// The element that the file had, as long as the medium is the same; else a new one.
void WriteHost::writeMedia(dml::WriteContext &c, const IKExObjAtom *medium)
{
    const bool isVideo = medium->mediaKind() == MediaVideo;
    const char *element = isVideo ? "a:videoFile" : "a:audioFile", *type = isVideo ? "video" : "audio";
    // A medium that becomes a part of the package is related to that part; failing that, its link
    // is written as a target outside. With neither there is no element.
    const QString part = writeMediaPart(c, medium);
    if (!part.isEmpty())
        c.xml.empty(element).attribute("r:link", c.relate(type, part));
    else if (const QString link = medium->text(MediaLink); !link.isEmpty())
        c.xml.empty(element).attribute("r:link", c.relate(type, linkToFile(link), true));
}

void WriteHost::writeMediaExtension(dml::WriteContext &c, IKExObjAtom *medium)
{
    const QString part = writeMediaPart(c, medium), link = part.isEmpty() ? medium->text(MediaLink) : QString();
    if (part.isEmpty() && link.isEmpty())
        return;
    const bool isOutside = part.isEmpty();
    // The id has to be known before the element names it. A medium in the package gets r:embed;
    // one outside gets r:link and a relationship marked as outside.
    const opc::Relationship way { c.relationships.freeId(), QLatin1String(kMediaRelation), isOutside ? linkToFile(link) : part, isOutside };
    c.relationships.append(way);
    c.xml.start("p:ext").attribute("uri", kMediaExtension);
    c.xml.start("p14:media")
        .attribute("xmlns:p14", "http://schemas.microsoft.com/office/powerpoint/2010/main")
        .attribute(isOutside ? "r:link" : "r:embed", way.id);
    const MediaCut cut = mediaCutOf(medium);
    if (cut.start || cut.end)
        c.xml.empty("p14:trim").attribute("st", QString::number(cut.start)).attribute("end", QString::number(cut.end));
    if (cut.fadeIn || cut.fadeOut)
        c.xml.empty("p14:fade").attribute("in", QString::number(cut.fadeIn)).attribute("out", QString::number(cut.fadeOut));
    if (const auto bookmarks = mediaBookmarks(medium); !bookmarks.empty()) {
        c.xml.start("p14:bmkLst");
        for (const MediaBookmark &bookmark : bookmarks)
            c.xml.empty("p14:bmk").attribute("name", bookmark.name).attribute("time", QString::number(bookmark.time));
        c.xml.end();
    }
    if (const QString name = medium->text(MediaName); !isOutside && !name.isEmpty()) {
        c.xml.start("p14:extLst");
        c.xml.start("p:ext").attribute("uri", kMediaNameExtension);
        c.xml.empty("file").attribute("xmlns", "urn:vyn:medium").attribute("name", name);
        c.xml.end();
        c.xml.end();
    }
    c.xml.end();
    c.xml.end();
}

void WriteHost::writeActions(dml::WriteContext &c, AbstractShape *shape, IUnknown *runActions)
{
    tv_stdptr<IKActionSettingsImpl> settings;
    // Without a shape the actions are those of a run of text; with one, runActions isn't looked
    // at. Hovering has another element name in text than on shapes.
    if (!shape) {
        settings = zbase::queryInterface<IKActionSettingsImpl>(runActions);
    } else if (IUnknown *known = shape->GetClientData()) {
        if (const auto data = zbase::queryInterface<IKPresClientData>(known))
            data->getActionSettings(settings.put());
    }
    const std::pair<int, const char *> kinds[] = { { IKActionSettingsImpl::MouseClick, "a:hlinkClick" },
        { IKActionSettingsImpl::MouseOver, shape ? "a:hlinkHover" : "a:hlinkMouseOver" } };
    for (const auto &[kind, element] : kinds) {
        tv_stdptr<IKActionSettingImpl> setting;
        if (settings && SUCCEEDED(settings->GetItem(kind, setting.put())) && setting)
            writeAction(c, element, setting.get());
    }
}

static tv_stdptr<IKHyperlink> linkOf(IKActionSettingImpl *setting)
{
    tv_stdptr<IKHyperlink> link;
    return setting->GetAction() > NoAction && SUCCEEDED(setting->GetHyperlink(link.put())) ? link : nullptr;
}

const drawing::Fill *WriteHost::linkFill(IUnknown *runActions)
{
    const auto settings = zbase::queryInterface<IKActionSettingsImpl>(runActions);
    tv_stdptr<IKActionSettingImpl> click;
    if (!settings || FAILED(settings->GetItem(IKActionSettingsImpl::MouseClick, click.put())) || !click)
        return nullptr;
    const auto link = linkOf(click.get());
    const drawing::DlFill *own = link ? link->GetHlinkColor() : nullptr;
    // Null also for a link that has the colour of its text, so callers treat it like one without a
    // colour. The fill belongs to the link.
    return own && !isColorOfText(own) ? &own->inner() : nullptr;
}

/// The look that people gave a link: its colour as the files of all programs have it, the rest for this one.
static void writeLinkExtensions(dml::WriteContext &c, IKHyperlink *link)
{
    const drawing::DlFill *color = link ? link->GetHlinkColor() : nullptr, *followed = link ? link->GetFolHlinkColor() : nullptr;
    const int underline = link ? link->GetOption() : 0;
    const bool hasOwn = (color && !isColorOfText(color)) || (followed && !isColorOfText(followed)) || underline;
    if (!color && !hasOwn && !dml::hasKept(c, "hlink/extLst"))
        return;
    c.xml.start("a:extLst");
    // Whatever the colour is, the link is told here to follow its text; the colour itself goes
    // into the look below, unless it is the text's.
    if (color) {
        c.xml.start("a:ext").attribute("uri", kLinkColorExtension);
        c.xml.empty("ahyp:hlinkClr").attribute("xmlns:ahyp", kLinkColorSpace).attribute("val", "tx");
        c.xml.end();
    }
    if (hasOwn) {
        c.xml.start("a:ext").attribute("uri", kLinkLookExtension);
        c.xml.empty("look").attribute("xmlns", "urn:vyn:link");
        for (const auto &[name, fill] : { std::pair("color", color), std::pair("followed", followed) }) {
            if (fill && !isColorOfText(fill))
                c.xml.attribute(name, fill->inner().color().toRgb().name());
        }
        // Word 0 is empty and numbers past the table have none, so 1 and 2 are written and others
        // leave the attribute out.
        if (underline > 0 && underline < int(std::size(kLinkUnderlines)))
            c.xml.attribute("underline", kLinkUnderlines[underline]);
        c.xml.end();
    }
    dml::writeKept(c, "hlink/extLst");
    c.xml.end();
}

constexpr char kActionScheme[] = "ppaction://";

/// The relationship and the verb that make up an action. Without both there is none.
struct WrittenAction {
    QString id, verb;
    // False means that no element may be written. Empty strings don't say that: a jump has no id,
    // and a link that leads to no file may have no verb.
    bool isThere = true;
};

// Without an address the link leads inside this presentation: to a fixed jump, to a slide being
// written, or to one that isn't, which is then described by its mark. With an address it leads
// outside, and the kept target is used again while it still means the same place.
static WrittenAction linkAction(dml::WriteContext &c, const PageNames &pages, KPresentation *presentation, IKActionSettingImpl *setting)
{
    tv_stdptr<IKHyperlink> link;
    if (FAILED(setting->GetHyperlink(link.put())) || !link)
        return { {}, {}, false };
    const QString address = toQString(link->GetAddress()), place = toQString(link->GetSubAddress());
    if (address.isEmpty()) {
        constexpr std::pair<const char *, const char *> jumps[] = { { "-1,-1,NEXT", "nextslide" },
            { "-1,-1,PREV", "previousslide" }, { "-1,-1,FIRST", "firstslide" }, { "-1,-1,LAST", "lastslide" } };
        for (const auto &[own, jump] : jumps) {
            if (place == QLatin1String(own))
                return { {}, QLatin1String("hlinkshowjump?jump=") + QLatin1String(jump) };
        }
        // The number is the first field, so 257,2,Title gives 257; anything that is no number
        // gives 0.
        const int number = place.section(QLatin1Char(','), 0, 0).toInt();
        if (!c.package) // only compared: its place and title may change
            return { pages.isForAnySlides ? QString() : QString::number(number), QStringLiteral("hlinksldjump") };
        const QString slide = pages.slidePart(number & int(SlideNumberMask));
        if (!slide.isEmpty())
            return { c.relate("slide", slide), QStringLiteral("hlinksldjump") };
        // From here on the slide isn't among the written ones. A copy names it with its source,
        // place and title, percent-encoded so that an ampersand in a title can't end a field.
        // Otherwise it gets an outside link to its awaited address, with a verb that does nothing.
        const SlideMark meant = markOfPlace(presentation, place);
        if (pages.source && number)
            return { {}, QStringLiteral("hlinksldjump?slide=%1&source=%2&place=").arg(meant.number).arg(pages.source->identity())
                    + QString::fromLatin1(QUrl::toPercentEncoding(placeNow(presentation, place)) + "&title=" + QUrl::toPercentEncoding(meant.mark)) + QLatin1String("&copied=") + meant.copied };
        if (meant.mark.isEmpty())
            return { {}, {}, false };
        return { c.relate("hyperlink", awaitedAddress(meant), true), QStringLiteral("noaction") };
    }
    const QString target = keptTarget(c), action = keptAttribute(c, "hlink", "action"), verb = action.mid(int(strlen(kActionScheme)));
    const bool isOfPresentation = verb.startsWith(QLatin1String("hlinkpres")), wasLink = isOfPresentation || verb.isEmpty() || verb == QLatin1String("hlinkfile");
    // The kept target is turned into a link again and compared with today's address and place. If
    // they agree, the file's own spelling goes out unchanged.
    if (wasLink && !target.isEmpty() && linkOfTarget(target, action) == LinkedPlace { address, place })
        return { c.relate("hyperlink", target, true), verb };
    // The file went elsewhere, but its slide is still meant.
    const bool isInAction = isOfPresentation && place == placeInOtherPresentation(action);
    // A place told in the verb is left out of the target, so that it isn't told twice.
    return { c.relate("hyperlink", targetOfLink({ address, isInAction ? QString() : place }), true),
        isInAction ? verb : leadsToFile(address) ? QStringLiteral("hlinkfile") : QString() };
}

static WrittenAction actionOf(dml::WriteContext &c, const PageNames &pages, KPresentation *presentation, IKActionSettingImpl *setting)
{
    const int action = setting->GetAction();
    // Values below NoAction are treated as NoAction; writeAction may come here with one when a
    // sound or a highlight is to be written.
    switch (qMax(int(NoAction), action)) {
    case OpenLink:
        return linkAction(c, pages, presentation, setting);
    case NextSlide:
    case PreviousSlide:
    case FirstSlide:
    case LastSlide:
    case LastSlideViewed:
    case EndShow:
        return { {}, QLatin1String("hlinkshowjump?jump=") + QLatin1String(kJumps[action]) };
    case CustomShow: {
        const QString name = toQString(setting->GetSlideShowName());
        const int id = pages.showIds.value(name, -1);
        const bool isOnlyInFile = !pages.source && !pages.isInMemory;
        // An unknown show is dropped from a file, and from a copy when the presentation has no
        // such show either. Elsewhere its name takes the place of the id, which would read
        // customshow?id=3.
        if (id < 0 && c.package && (isOnlyInFile || !hasCustomShow(presentation, name))) // nobody reads what a deleted one was called
            return { {}, {}, false };
        const QString show = id < 0 ? QLatin1String("name=") + QString::fromLatin1(QUrl::toPercentEncoding(name))
                                    : QStringLiteral("id=%1").arg(id);
        return { {},
            QLatin1String("customshow?") + show + QLatin1String(setting->GetShowAndReturn() ? "&return=true" : "") };
    }
    case RunProgram: {
        const QString program = toQString(setting->GetRun()), kept = keptTarget(c);
        return { c.relate("hyperlink", programOfTarget(kept) == program ? kept : targetOfProgram(program), true), QStringLiteral("program") };
    }
    case RunMacro: {
        const QString macro = toQString(setting->GetRun());
        // The guest mark at the front of the name is cut off here; writeAction puts it into
        // tgtFrame.
        return { {}, actionOfMacro(macro.mid(guestMarkOf(macro).size())).mid(int(strlen(kActionScheme))) };
    }
    case RunVerb: {
        // Verbs have numbers here; the first one opens.
        bool isNumber = false;
        const int verb = toQString(setting->GetActionVerb()).toInt(&isNumber);
        return { {}, QStringLiteral("ole?verb=%1").arg(isNumber ? verb : 0) };
    }
    case PlayMedium:
        return { {}, QStringLiteral("media") };
    case NoAction:
        return { {}, QStringLiteral("noaction") };
    }
    return { {}, {}, false };
}

void WriteHost::writeAction(dml::WriteContext &c, const char *name, IKActionSettingImpl *setting)
{
    const zav::KDTDAtom *record = recordOf(setting);
    const zav::RawParts none;
    // The helpers look in c.raw for what was kept, so it must hold the action's own parts for now.
    // none lives in this call alone, so outer has to be put back before any return.
    const zav::RawParts *const outer = std::exchange(c.raw, record ? &record->rawParts() : &none);
    tv_stdptr<IKExObjAtom> sound;
    const bool hasSound = SUCCEEDED(setting->GetSound(sound.put())) && sound;
    const bool doesMore = setting->GetAnimateAction() || setting->GetStopSound() || hasSound;
    // An action that leads nowhere is still written when it plays or stops a sound, highlights, or
    // has kept parts.
    if (setting->GetAction() > NoAction || doesMore || (setting->GetAction() == NoAction && !c.raw->isEmpty())) {
        const WrittenAction action = actionOf(c, m_pages, m_presentation, setting);
        if (action.isThere) {
            c.xml.start(name).attribute("r:id", action.id);
            if (!action.verb.isEmpty())
                c.xml.attribute("action", QLatin1String(kActionScheme) + action.verb);
            tv_stdptr<IKHyperlink> link;
            if (SUCCEEDED(setting->GetHyperlink(link.put())) && link && link->GetScreenTip())
                c.xml.attribute("tooltip", toQString(link->GetScreenTip()));
            if (setting->GetAnimateAction())
                c.xml.attribute("highlightClick", true);
            if (setting->GetStopSound())
                c.xml.attribute("endSnd", true);
            const QString known = setting->GetAction() == RunMacro ? guestMarkOf(toQString(setting->GetRun())) : setting->GetOfGuest() ? knownGuestMark({}) : QString();
            const QString mark = m_pages.isWithoutPage && !known.isEmpty() ? knownGuestMark({}) : known;
            if (!mark.isEmpty())
                c.xml.attribute("tgtFrame", mark);
            // A kept tgtFrame is passed over when a new one was written, as an element can't have
            // it twice, and also when the kept one is a guest mark that no longer holds.
            if (!mark.isEmpty() || isGuestMark(keptAttribute(c, "hlink", "tgtFrame")))
                writeAttributes(c, "hlink", { "action", "tgtFrame" });
            else
                writeAttributes(c, "hlink", { "action" });
            if (hasSound) {
                const QString part = writeMediaPart(c, sound.get());
                if (!part.isEmpty()) {
                    c.xml.empty("a:snd")
                        .attribute("r:embed", c.relate("audio", part))
                        .attribute("name", sound->text(MediaName));
                }
            }
            // The sound comes before the kept children, and the extension list goes last, as the
            // schema for links has it.
            dml::writeKept(c, "hlink");
            writeLinkExtensions(c, linkOf(setting).get());
            c.xml.end();
        }
    }
    c.raw = outer;
}

}
