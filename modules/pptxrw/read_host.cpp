/*
 * Turns what a presentation package says of slide numbers, placeholders, media and actions into
 * objects of the presentation that is being read. SlideNumbers goes through the slide list of the
 * main part once and then answers which number, position and address a slide part has, which the
 * reading of links depends on. The ReadHost methods get a reader that stands on an element, set
 * what the model has a place for and keep other things as raw parts. Members such as m_medium,
 * placeholders and hasOtherNames carry state from one element to the next, so a medium has to be
 * read before the extension that describes it.
 */
#include "modules/pptxrw/read_host.h"

#include "core/base/link_address.h"
#include "core/base/strings.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/picture_store.h"
#include "core/markup/package.h"
#include "core/markup/element.h"
#include "core/store/raw_parts.h"
#include "core/text/text_frame.h"
#include "modules/pptxrw/kept.h"
#include "modules/pptxrw/media_parts.h"
#include "modules/pptxrw/outside_targets.h"
#include "modules/pptxrw/words.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/records/hyperlinks.h"
#include "vyn/model/shapes/client_data.h"
#include "vyn/model/shapes/individual_shape.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_versions.h"
#include "vyn/model/text/text_fields.h"

#include <QSet>
#include <QUrl>
#include <QUrlQuery>

#include <algorithm>

namespace pptxrw {

using namespace drawing;
using namespace xml::literals;
using zbase::tv_stdptr;

SlideNumbers::SlideNumbers(const opc::Package &package, const QString &mainPart)
{
    // Works in two passes: first the whole list is read in file order, then numbers are given out.
    // Without a readable root both tables stay empty and no part has a number.
    xml::Reader reader(package.read(mainPart));
    if (!reader.readRoot())
        return;
    std::vector<std::pair<QString, unsigned>> slides;
    for (xml::Children child(reader); child.next();) {
        if (reader.name() != "sldIdLst"_x)
            continue;
        for (xml::Children slide(reader); slide.next();) {
            // An entry whose relation is not found stays in the list with an empty part, so its
            // number still counts as taken.
            const opc::Relationship *way = package.relationships(mainPart).find(reader.relation("id"_x));
            slides.emplace_back(way ? way->target : QString(), unsigned(reader.integer("id"_x)));
        }
    }
    // The numbers in use are collected before one is given out. Otherwise a fresh number for an
    // early slide could be the one that a later slide has in the file.
    QSet<int> taken;
    constexpr unsigned Greatest = SlideNumberMask / 2; // new slides count on from the greatest, and need room
    for (const auto &slide : slides) {
        // Zero and numbers above the limit are not entered, which is how the loop below knows that
        // such a slide needs a fresh one.
        if (slide.second && slide.second <= Greatest)
            taken.insert(int(slide.second));
    }
    // Fresh numbers count up from 256 and step over the taken ones, while position counts slides
    // from 1.
    int next = 256, position = 0;
    for (const auto &[part, id] : slides) {
        // A part that is listed twice counts as one slide: it keeps its first number, and the
        // position does not advance.
        if (m_byPart.contains(part))
            continue;
        // Of several with one number, the first keeps it.
        int number = int(id);
        // Ids 256, 256 and 0 become 256, 257 and 258: the first keeps its own, the second finds
        // its id in m_byId already, and the third is not among the taken.
        if (m_byId.contains(id) || !taken.contains(number)) {
            while (taken.contains(next))
                ++next;
            number = next++;
        }
        // The key is the id as the file writes it, not the number given, because placeWritten
        // translates links that still use the file's ids. With duplicates, it leads to the first
        // slide.
        if (!m_byId.contains(id))
            m_byId.insert(id, part);
        m_byPart.insert(part, { number, ++position });
    }
}

SlideNumbers SlideNumbers::inMemory()
{
    // Both tables stay empty in this form; ofPart and address ask numberInMemory instead.
    SlideNumbers numbers;
    numbers.m_isInMemory = true;
    return numbers;
}

int SlideNumbers::ofPart(const QString &part) const
{
    // A part that is not in the table gives a default pair, so 0 means that it is no slide known
    // here. slideNumber relies on that.
    return m_isInMemory ? numberInMemory(part) : m_byPart.value(part).first;
}

QString SlideNumbers::address(const QString &part) const
{
    // In memory there is only the number, so slide 257 gives "257,0," with no position or title.
    // When there is no number, the empty table below leads to an empty string.
    if (const int number = m_isInMemory ? numberInMemory(part) : 0)
        return QStringLiteral("%1,0,").arg(number);
    const auto slide = m_byPart.constFind(part);
    // The third slide with number 258 gives "258,3,Slide 3"; both places of %2 take the position.
    return slide == m_byPart.constEnd() ? QString()
                                        : QStringLiteral("%1,%2,Slide %2").arg(slide->first).arg(slide->second);
}

QString SlideNumbers::placeWritten(const QString &place, bool isCopied) const
{
    // A place reads "number,position,title". Text that is no number gives 0 and so falls through
    // to the position.
    const int number = place.section(QLatin1Char(','), 0, 0).toInt();
    // The number decides before the position does, and the address is built anew. If the first
    // slide has id 256, "256,7,Old" becomes "256,1,Slide 1".
    if (number > 0 && !m_isInMemory)
        return address(m_byId.value(unsigned(number)));
    const int position = place.section(QLatin1Char(','), 1, 1).toInt();
    // Jumps such as "-1,-1,NEXT" name no slide and pass unchanged, also when copied. Other places
    // that get here are dropped for a copy, as their position would count the slides of another
    // presentation.
    if (position <= 0 || m_isInMemory || isCopied)
        return isCopied && !place.startsWith(QLatin1String("-1,-1,")) ? QString() : place;
    // It counts slides, and means what stands there now: not what people put there later.
    const auto counted = std::find_if(m_byPart.begin(), m_byPart.end(), [position](const auto &slide) { return slide.second == position; });
    // A position beyond the last slide gives an empty place.
    return counted == m_byPart.end() ? QString() : address(counted.key());
}

int ReadHost::addBulletPicture(IKBlipAtom *picture)
{
    tv_stdptr<IKPicBulletMgr> bullets;
    int index = -1;
    // The index is used only if both calls succeed; -1 stands for no picture.
    return SUCCEEDED(m_presentation->getPictureBullets(bullets.put())) && bullets
            && SUCCEEDED(bullets->AddBlip(picture, &index))
        ? index
        : -1;
}

KPlaceholderFilter *ReadHost::createSlideNumber()
{
    tv_stdptr<IKTextFilter> filter;
    KPlaceholderFilter *field = nullptr;
    // Null when there is no text filter or the field cannot be made, so callers have to check.
    return SUCCEEDED(m_presentation->getTextFilter(filter.put()))
            && SUCCEEDED(_TxCreateSlideNum(0, filter.get(), &field))
        ? field
        : nullptr;
}

KPlaceholderFilter *ReadHost::createSlideCount()
{
    return m_presentation->isPart ? nullptr : new KSlideCountFilter; // the words tell
}

void leaveOutUnseen(opc::Package &from, IKDrawingDataMgr *receiver)
{
    // The cast is not checked at run time: the receiver's store has to be a drawing::PictureStore.
    // Nothing is left out unless its folder is taking in.
    auto *const pictures = static_cast<drawing::PictureStore *>(receiver->pictureStore());
    if (pictures->folder().isTakingIn())
        from.leaveOutUnseen(pictures->ownPicture());
}

/// Copies are made under it, so it leads to no other folder.
static void setFileName(IKExObjAtom *medium, const QString &path)
{
    // "media/film.mp4" becomes "film.mp4", and a name without a slash stays whole.
    medium->setText(MediaName, path.section(QLatin1Char('/'), -1));
}

/// The ids of what an extension leads to, but for captions.
static QStringList filmsIn(const xml::Element &element)
{
    QStringList ids;
    for (const auto &[name, value] : element.attributes) {
        // Relations are told by the literal prefix "r:". Only the attributes of a track are passed
        // over; its children are still searched.
        if (name.startsWith("r:") && !element.name.endsWith(":track"))
            ids += value;
    }
    for (const xml::Element &child : element.children)
        ids += filmsIn(child);
    return ids;
}

/// How the medium is cut, its bookmarks and the name of its file, out of the extension that was just kept.
/// way: of the film that is played here. Newer programs play the one that the extension names, so that goes when people write the page.
static void readMediaExtension(dml::ReadContext &c, IKExObjAtom *medium, const QString &way)
{
    // The element has been taken from the main reader by the time this runs, so it is read again
    // from the kept bytes. The name has to match the one that readApplicationProperties keeps it
    // under.
    const zav::RawParts::Part *kept =
        c.raw->find(QLatin1String(c.area) + QStringLiteral("nvPr/mediaExtension"), QStringLiteral("ext"));
    xml::Reader reader(kept ? kept->bytes->read() : QByteArray());
    if (!reader.readRoot())
        return;
    for (const QString &id : filmsIn(xml::Element::parse(reader.document()))) {
        const opc::Relationship *other = c.package ? c.package->relationships(c.part).find(id) : nullptr;
        // Another part with the same content counts as the same film. If its bytes cannot be had,
        // it counts as a different one, and then neither cut, bookmarks nor name are taken from
        // the extension. A medium without data, such as a linked one, skips the comparison.
        const auto bytes = medium->data() && other && other->target != way ? c.package->source(other->target) : nullptr;
        if (medium->data() && other && other->target != way && !(bytes && isSameContent(*bytes, *medium->data())))
            return c.raw->remove(QStringLiteral("nvPr/mediaDigest"), mediaUseDigest(medium));
    }
    MediaCut cut;
    std::vector<MediaBookmark> bookmarks;
    // The root is the extension itself, so the outer loop goes over the media elements and the
    // inner one over what each holds.
    for (xml::Children media(reader); media.next();) {
        for (xml::Children part(reader); part.next();) {
            if (reader.name() == "trim"_x) {
                cut.start = float(reader.number("st"_x));
                cut.end = float(reader.number("end"_x));
            } else if (reader.name() == "fade"_x) {
                cut.fadeIn = float(reader.number("in"_x));
                cut.fadeOut = float(reader.number("out"_x));
            } else if (reader.name() == "bmkLst"_x) {
                for (xml::Children bookmark(reader); bookmark.next();)
                    bookmarks.push_back({ reader.number("time"_x), reader.string("name"_x) });
            } else if (reader.name() == "extLst"_x) {
                for (xml::Children extension(reader); extension.next();) {
                    const bool isName = reader.string("uri"_x) == QLatin1String(kMediaNameExtension);
                    for (xml::Children file(reader); file.next();) {
                        // Replaces the name that importMedia took from the element or from the
                        // path of the part.
                        if (isName)
                            setFileName(medium, reader.string("name"_x));
                    }
                }
            }
        }
    }
    if (!bookmarks.empty())
        setMediaBookmarks(medium, bookmarks);
    // An uncut medium needs no other digest, so the work ends here.
    if (cut.isWhole())
        return;
    // The digest is worked out once before the cut is set and again after it, so the one appended
    // belongs to the medium as it is cut. Moving setMediaCut would change which state each call
    // sees.
    c.raw->remove(QStringLiteral("nvPr/mediaDigest"), mediaUseDigest(medium));
    setMediaCut(medium, cut);
    c.raw->append({ QStringLiteral("nvPr/mediaDigest"), mediaUseDigest(medium), {}, zbase::byteSource({}) });
}

/// p:nvPr
void ReadHost::readApplicationProperties(dml::ReadContext &c, AbstractShape *shape)
{
    keepAttributes(c, "nvPr", { "isPhoto" });
    // Set only when the attribute is there, so that a missing one does not overwrite what the
    // shape has.
    if (c.xml.has("userDrawn"_x))
        shape->setUserDrawn(c.xml.boolean("userDrawn"_x));
    auto *single = dynamic_cast<VynIndividualShape *>(shape);
    // The extension case needs the shape's medium and m_medium, which importMedia sets. That works
    // because the schema puts the media element before extLst.
    for (xml::Children child(c.xml); child.next();) {
        switch (c.xml.name()) {
        case "ph"_x: {
            if (!single) { // a diagram, which is a group here
                dml::keepElement(c, "nvPr/ph");
                break;
            }
            constexpr int MostPlaceholders = 1000; // each looks for its like on all pages that follow; further ones are plain shapes
            // The count is a member and goes on from shape to shape. The 1000th placeholder is
            // still set, the 1001st is not.
            if (++placeholders > MostPlaceholders)
                break;
            Placeholder placeholder;
            // Each attribute is tested first, so a missing one leaves the default of Placeholder.
            if (c.xml.has("type"_x))
                placeholder.setType(PlaceholderType(wordIndex(c.xml, "type"_x, kPlaceholderTypes, PlaceholderObject)));
            // Any word other than "vert" counts as horizontal.
            if (c.xml.has("orient"_x))
                placeholder.setDirection(c.xml.raw("orient"_x) == "vert" ? DirectionVertical : DirectionHorizontal);
            if (c.xml.has("sz"_x))
                placeholder.setSize(PlaceholderSizeType(wordIndex(c.xml, "sz"_x, kPlaceholderSizes, PlaceholderFull)));
            if (c.xml.has("idx"_x))
                placeholder.setIndex(uint32_t(c.xml.integer("idx"_x)));
            placeholder.setHasCustomPrompt(c.xml.boolean("hasCustomPrompt"_x));
            single->setPlaceholderValue(placeholder);
            break;
        }
        case "audioFile"_x:
        case "wavAudioFile"_x:
        case "quickTimeFile"_x:
        case "videoFile"_x: importMedia(c, shape); break;
        case "custDataLst"_x:
            readCustomData(c, "nvPr/custDataLst", [shape] {
                tv_stdptr<IKTags> tags;
                shape->GetTags(tags.put(), 1);
                return tags.get();
            });
            break;
        case "extLst"_x:
            for (xml::Children extension(c.xml); extension.next();) {
                // The media extension gets a name of its own among the raw parts, because
                // readMediaExtension looks it up by that name right after.
                const bool isMedium = c.xml.string("uri"_x) == QLatin1String(kMediaExtension);
                dml::keepElement(c, isMedium ? "nvPr/mediaExtension" : "nvPr/extLst");
                if (isMedium && shape->media())
                    readMediaExtension(c, shape->media(), m_medium);
            }
            break;
        default: dml::keepElement(c, "nvPr/media");
        }
    }
}

void ReadHost::importMedia(dml::ReadContext &c, AbstractShape *shape)
{
    // The other two elements that lead here, audioFile and wavAudioFile, count as sounds.
    const bool isVideo = c.xml.name() == "videoFile"_x || c.xml.name() == "quickTimeFile"_x;
    // A link is preferred; the embedded relation is asked only when there is none.
    QString id = c.xml.relation("link"_x);
    if (id.isEmpty())
        id = c.xml.relation("embed"_x);
    const opc::Relationship *way = c.package ? c.package->relationships(c.part).find(id) : nullptr;
    tv_stdptr<IKExObjAtom> medium;
    // Without a relationship, a store or a new medium the shape gets no medium, and only the raw
    // element at the end is kept.
    if (way && c.pictures && SUCCEEDED(c.pictures->createMedia(isVideo ? MediaVideo : MediaSound, medium.put()))) {
        // An external target is stored as a link and has no bytes. For an internal one the bytes
        // come from the package; if the part is not there, the medium is set without data or name.
        if (way->external) {
            medium->setText(MediaLink, linkOfTarget(way->target));
        } else if (const auto bytes = c.package->source(way->target)) {
            medium->setData(bytes);
            setFileName(medium.get(), c.xml.has("name"_x) ? c.xml.string("name"_x) : way->target);
        }
        // Remembered for readMediaExtension, which compares it with the film that the extension
        // names.
        m_medium = way->target;
        shape->setMedia(medium.get());
        shape->setMediaType(isVideo ? MediaVideoFile : MediaSoundFile);
        c.raw->append({ QStringLiteral("nvPr/mediaDigest"), mediaDigest(medium.get()), {}, zbase::byteSource({}) });
    }
    // Kept whether or not a medium was made of it.
    dml::keepElement(c, "nvPr/media");
}

void ReadHost::importActions(dml::ReadContext &c, AbstractShape *shape, tv_stdptr<IUnknown> &runActions)
{
    tv_stdptr<IKActionSettingsImpl> settings;
    // A shape has its settings in its client data, where existing ones are used before new ones
    // are made. A text run has them in runActions: the first action creates the object and the
    // second finds it there, so that click and hover share one.
    if (shape) {
        IKPresClientData *data = presClientData(m_presentation, shape);
        if (data && FAILED(data->getActionSettings(settings.put())))
            data->createActionSettings(settings.put(), 1);
    } else if (runActions) {
        settings = runActions.query<IKActionSettingsImpl>();
    } else if (SUCCEEDED(m_presentation->createActionSettings(settings.put())) && settings) {
        runActions = settings.get();
    }
    tv_stdptr<IKActionSettingImpl> setting;
    // Shapes and text have different element names for hovering, so everything but hlinkClick
    // counts as mouse over.
    const int kind =
        c.xml.name() == "hlinkClick"_x ? IKActionSettingsImpl::MouseClick : IKActionSettingsImpl::MouseOver;
    if (settings && SUCCEEDED(settings->GetItem(kind, setting.put())) && setting)
        importActionList(c, setting.get());
}

static tv_stdptr<drawing::DlFill> fillOf(const drawing::Color &color)
{
    return zbase::adoptPtr(drawing::DlFill::NewInstance(drawing::Fill(color)));
}

/// The look of its own that a link has. False: this extension says nothing of it.
static bool readLinkLook(dml::ReadContext &c, IKHyperlink *link)
{
    const QString uri = c.xml.string("uri"_x);
    const bool isLook = uri == QLatin1String(kLinkLookExtension);
    // False without a link as well, so that the caller keeps the extension raw instead of losing
    // it.
    if (!link || (!isLook && uri != QLatin1String(kLinkColorExtension)))
        return false;
    for (xml::Children look(c.xml); look.next();) {
        if (!isLook) {
            // For the colour extension only "tx" has an effect: new and followed links both take
            // the placeholder colour. Other values set nothing, but the extension still counts as
            // read.
            if (c.xml.string("val"_x) != QLatin1String("tx"))
                continue;
            const auto likeText = fillOf(drawing::Color(drawing::Color::PlaceholderColor));
            link->SetHlinkColor(likeText.get());
            link->SetFolHlinkColor(likeText.get());
            continue;
        }
        const QColor color(c.xml.string("color"_x)), followed(c.xml.string("followed"_x));
        // A missing or unreadable colour is invalid and gives a null fill. The temporary fill
        // lives until the end of the statement, and so through the call that gets its pointer.
        link->SetHlinkColor(color.isValid() ? fillOf(drawing::Color::fromQColor(color)).get() : nullptr);
        link->SetFolHlinkColor(followed.isValid() ? fillOf(drawing::Color::fromQColor(followed)).get() : nullptr);
        link->SetOption(wordIndex(c.xml, "underline"_x, kLinkUnderlines, 0));
    }
    return true;
}

/// The sound that it plays, the look of a link, and what nobody knows.
void ReadHost::readActionDetails(dml::ReadContext &c, IKActionSettingImpl *setting, IKHyperlink *link)
{
    // What is kept inside goes with the record of this setting, not with that of the shape or text
    // around it.
    withRawParts(c, recordOf(setting), [&] {
        for (xml::Children child(c.xml); child.next();) {
            if (c.xml.name() == "extLst"_x) {
                for (xml::Children extension(c.xml); extension.next();) {
                    // Tried first, since an extension that has been understood must not be kept a
                    // second time as a raw part.
                    if (!readLinkLook(c, link))
                        dml::keepElement(c, "hlink/extLst");
                }
                continue;
            }
            if (c.xml.name() != "snd"_x) {
                dml::keepElement(c, "hlink");
                continue;
            }
            const opc::Relationship *way
                = c.package ? c.package->relationships(c.part).find(c.xml.relation("embed"_x)) : nullptr;
            // Only an embedded sound has bytes to take. Without them, or without a store, this
            // child is passed over and the rest of the action is still read.
            const auto bytes = way && !way->external ? c.package->source(way->target) : nullptr;
            tv_stdptr<IKExObjAtom> sound;
            if (!bytes || !c.pictures || FAILED(c.pictures->createMedia(MediaSound, sound.put())))
                continue;
            sound->setData(bytes);
            sound->setText(MediaName, c.xml.string("name"_x));
            setting->SetSound(sound.get());
        }
    });
}

int ReadHost::slideNumber(const QString &target)
{
    // The file's own slides come first; 0 means that the target is none of them, and then the mark
    // in its address is looked up in the presentation.
    const int own = m_slides.ofPart(target);
    return own ? own : slideHere(m_presentation, markOf(markOfAddress(target)));
}

/// a:hlinkClick, a:hlinkHover, a:hlinkMouseOver
void ReadHost::importActionList(dml::ReadContext &c, IKActionSettingImpl *setting)
{
    const opc::Relationship *way
        = c.package ? c.package->relationships(c.part).find(c.xml.relation("id"_x)) : nullptr;
    const QString action = c.xml.string("action"_x),
                  verb = action.section(QLatin1String("//"), 1).section(QLatin1Char('?'), 0, 0);
    const QUrlQuery query(action.section(QLatin1Char('?'), 1));
    const QString target = way ? way->target : QString();

    const QString awaited = placeHere(m_presentation, markOf(markOfAddress(target)));
    hasOtherNames = hasOtherNames || !awaited.isEmpty(); // once its slide has come, the file says so

    const QString mark = c.xml.string("tgtFrame"_x);
    // OpenLink stands unless a verb below changes it. An internal target is the path of a part and
    // not an address, so only external ones are taken over.
    int kind = OpenLink;
    QString address = way && way->external && awaited.isEmpty() ? target : QString(), place;
    if (verb == QLatin1String("hlinkshowjump")) {
        const QString jump = query.queryItemValue(QStringLiteral("jump"));
        // A jump that is not in the list stays without action. The index in kJumps is used as the
        // kind, so the order of that list has to match the action values.
        kind = NoAction;
        for (size_t i = 0; i < std::size(kJumps); ++i) {
            if (jump == QLatin1String(kJumps[i]))
                kind = int(i);
        }
        // Scripts find them among the links.
        constexpr const char *places[] = { "NEXT", "PREV", "FIRST", "LAST" };
        // The four kinds must follow each other in the order of places: NextSlide + 2 gives
        // "-1,-1,FIRST".
        if (kind >= NextSlide && kind <= LastSlide)
            place = QLatin1String("-1,-1,") + QLatin1String(places[kind - NextSlide]);
    } else if (verb == QLatin1String("hlinksldjump")) {
        // Tried in turn, each only while the place is empty: the slide that the target leads to,
        // the place as written if the source is this very presentation, a slide found by number,
        // title and copy mark, and last the awaited place.
        place = m_slides.address(target);
        // Of a slide that stayed where it was.
        if (place.isEmpty() && query.queryItemValue(QStringLiteral("source")) == m_presentation->identity())
            place = query.queryItemValue(QStringLiteral("place"), QUrl::FullyDecoded);
        else if (place.isEmpty())
            place = placeHere(m_presentation, markOf({ query.queryItemValue(QStringLiteral("slide")).toInt(), query.queryItemValue(QStringLiteral("title"), QUrl::FullyDecoded),
                query.queryItemValue(QStringLiteral("copied")) }));
        place = place.isEmpty() ? awaited : place; // of a shape in several forms
    } else if (verb == QLatin1String("customshow")) {
        kind = CustomShow;
        const QString name = query.queryItemValue(QStringLiteral("name"), QUrl::FullyDecoded);
        // Without a name the show is found by its id, so showNames has to be filled before actions
        // are read. An unknown id gives an empty name and no place.
        const QString show = name.isEmpty() ? showNames.value(query.queryItemValue(QStringLiteral("id")).toInt()) : name;
        setting->SetSlideShowName(wstr(show));
        hasOtherNames = hasOtherNames || name.isEmpty(); // shows are numbered anew when others go
        if (!show.isEmpty())
            place = QLatin1String("-1,-1,") + show; // a link for scripts, like the jumps
        setting->SetShowAndReturn(query.queryItemValue(QStringLiteral("return")) == QLatin1String("true"));
    } else if (verb == QLatin1String("program")) {
        kind = RunProgram;
        setting->SetRun(wstr(programOfTarget(target)));
    } else if (verb == QLatin1String("macro")) {
        kind = RunMacro;
        const QString macro = (isGuestMark(mark) ? mark : QString()) + macroOfAction(action);
        const bool isGuest = c.pictures && drawing::linkFolderOf(c.pictures->pictureStore()).isTakingIn();
        // A macro gets another name only while things are being taken in; hasOtherNames then
        // records that the setting differs from what the file says.
        const QString now = isGuest ? guestMacro(macro, macrosAlong) : macro;
        hasOtherNames = hasOtherNames || now != macro;
        setting->SetRun(wstr(now));
    } else if (verb == QLatin1String("ole")) {
        kind = RunVerb;
        setting->SetActionVerb(wstr(query.queryItemValue(QStringLiteral("verb"))));
    } else if (verb == QLatin1String("media")) {
        kind = PlayMedium;
    } else if (!awaited.isEmpty()) {
        // Stands before the test for "noaction", so an awaited place wins over it and the kind
        // remains OpenLink.
        place = awaited;
    } else if (verb == QLatin1String("noaction")) {
        kind = NoAction;
    }
    withRawParts(c, recordOf(setting), [&] {
        keepAttributes(c, "hlink", { "action", "invalidUrl", "tgtFrame", "history" });
        if (way && way->external)
            keepTarget(c, target);
    });
    setting->SetAction(kind);
    // Macros are marked whoever made them.
    const bool isOfGuest = kind > NoAction && ((kind != RunMacro && isGuestMark(mark)) || (c.pictures && drawing::linkFolderOf(c.pictures->pictureStore()).isTakingInStrangers()));
    // Only kinds above NoAction can be marked. The frame mark counts for all of them but macros,
    // while taking in from strangers marks macros too. The flag is set here but not cleared.
    if (isOfGuest)
        setting->SetOfGuest(1);
    setting->SetAnimateAction(c.xml.boolean("highlightClick"_x));
    setting->SetStopSound(c.xml.boolean("endSnd"_x));
    // The attributes are read before readActionDetails, which moves the reader on to the children.
    const QString tip = c.xml.string("tooltip"_x);
    tv_stdptr<IKHyperlinkMgr> links;
    tv_stdptr<IKHyperlink> link;
    // Programs, macros and the like get no link object. Jumps and custom shows get one through
    // their place, although their kind is not OpenLink.
    if ((kind == OpenLink || !place.isEmpty()) && SUCCEEDED(m_presentation->hyperlinkManager(links.put())) && links)
        links->Create(link.put());
    // Runs before the return below because a setting without a link can still have a sound. With a
    // null link its extensions are kept raw.
    readActionDetails(c, setting, link.get());
    if (!link)
        return;
    LinkedPlace leadsTo = linkOfTarget(address, action);
    // Only a place without an address lies in this presentation and is translated. With an address
    // it belongs to another document, whose slide numbers are not known here.
    if (leadsTo.address.isEmpty())
        leadsTo.place = m_slides.placeWritten(leadsTo.place, c.pictures && drawing::linkFolderOf(c.pictures->pictureStore()).isTakingIn());
    // What the verb led to goes before what was read out of the address.
    if (!place.isEmpty())
        leadsTo.place = place;
    if (!leadsTo.address.isEmpty())
        link->SetAddress(wstr(leadsTo.address));
    if (!leadsTo.place.isEmpty())
        link->SetSubAddress(wstr(leadsTo.place));
    // The test is for null and not for empty, so an empty tip that is not null is still set.
    if (!tip.isNull())
        link->SetScreenTip(wstr(tip));
    // Attached last, when address, place and tip are set.
    setting->SetHyperlink(link.get());
}

}
