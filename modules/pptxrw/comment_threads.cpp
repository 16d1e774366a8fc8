#include "modules/pptxrw/comment_threads.h"

#include "core/base/budget.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/shape_place.h"
#include "core/markup/package.h"
#include "core/markup/xml_reader.h"
#include "core/markup/xml_writer.h"
#include "modules/pptxrw/kept.h"
#include "vyn/model/document/personal_data.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/records/comment_numbers.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"

#include <QCryptographicHash>
#include <QDateTime>
#include <QHash>
#include <QRegularExpression>
#include <QSet>
#include <QUuid>

#include <algorithm>
#include <optional>

namespace pptxrw {

using namespace xml::literals;
using zbase::tv_stdptr;

namespace {

/// By which the markup of a slide names its threads.
constexpr char kThreadsExtension[] = "{6950BFC3-D8DA-4A85-94F7-54DA5524770B}";
constexpr char kMark[] = "threads";
constexpr char kSpace[] = "http://schemas.microsoft.com/office/powerpoint/2018/8/main";

struct Remark {
    QString author, text;
    QDateTime date;
    QPoint place; ///< twips
    zav::RawParts raw; ///< what ordinary comments don't know, under "thread"
};

QString partOf(const opc::Package &package, const QString &part, const char *type)
{
    for (const opc::Relationship &way : package.relationships(part)) {
        if (!way.external && way.type == QLatin1String(type))
            return way.target;
    }
    return {};
}

void readText(xml::Reader &r, QString *text, int depth = 0)
{
    constexpr int Deepest = 16;
    for (xml::Children child(r); child.next();) {
        if (r.name() == "t"_x)
            *text += r.text();
        else if (r.name() == "br"_x)
            *text += QLatin1Char('\n');
        else if (depth < Deepest) {
            if (r.name() == "p"_x && !text->isEmpty())
                *text += QLatin1Char('\n');
            readText(r, text, depth + 1);
        }
    }
}

/// Where the shape lies that a remark is about, or whose words: the names of the groups around it come first. Twips; null
/// for remarks on the slide.
QRectF placeOfAnchor(xml::Reader &marks, ISlide *slide)
{
    const drawing::GroupShape *within = slide->getShapeTree();
    QRectF place;
    for (xml::Children about(marks); about.next();) {
        const bool isShape = marks.name() != "docMk"_x && marks.name() != "sldMk"_x && marks.has("id"_x);
        const drawing::AbstractShape *shape = isShape && within ? within->find(unsigned(marks.integer("id"_x))) : nullptr;
        if (!shape)
            continue;
        const QRectF seen = drawing::seenPlace(*shape);
        place = { seen.topLeft() / EmuPerTwip, seen.size() / EmuPerTwip };
        within = dynamic_cast<const drawing::GroupShape *>(shape);
    }
    return place;
}

/// Adds the remark that `c` stands on, and its replies behind it.
void readRemark(dml::ReadContext c, ISlide *slide, std::vector<Remark> *all)
{
    xml::Reader &r = c.xml;
    Remark own;
    std::vector<Remark> replies;
    QRectF about;
    std::optional<QPointF> stated;
    own.author = r.string("authorId"_x);
    own.date = QDateTime::fromString(r.string("created"_x), Qt::ISODateWithMs);
    own.date.setTimeSpec(Qt::UTC);
    c.raw = &own.raw;
    keepAttributes(c, "thread", { "id", "authorId", "status", "startDate", "dueDate", "assignedTo", "complete", "title", "tags", "likes" });
    for (xml::Children child(r); child.next();) {
        if (r.name() == "replyLst"_x) {
            for (xml::Children reply(r); reply.next();)
                readRemark(c, slide, &replies);
            continue;
        }
        xml::Reader inside = r;
        switch (r.name()) {
        case "txBody"_x: readText(inside, &own.text); break;
        case "pos"_x: stated = QPointF(inside.integer("x"_x), inside.integer("y"_x)) / EmuPerTwip; break;
        case "deMkLst"_x:
        case "txMkLst"_x: about = placeOfAnchor(inside, slide); break;
        case "sldMkLst"_x:
        case "unknownAnchor"_x:
        case "extLst"_x: break;
        default: continue;
        }
        const QByteArray name(r.localName().data(), int(r.localName().size()));
        dml::keepMarkup(c, ("thread/" + name).constData(), r.fragment(), QString::fromUtf8(name));
    }
    // Some count from the slide's corner, others from that of the shape.
    const QPointF fromShape = about.topLeft() + stated.value_or(QPointF());
    own.place = (!stated || (!about.contains(*stated) && about.contains(fromShape)) ? fromShape : *stated).toPoint();
    for (Remark &reply : replies)
        reply.place = own.place;
    all->push_back(std::move(own));
    std::move(replies.begin(), replies.end(), std::back_inserter(*all));
}

QByteArray placeText(IComment *comment)
{
    int x = 0, y = 0;
    comment->GetPosition(&x, &y);
    return QByteArray::number(x) + ' ' + QByteArray::number(y);
}

QString digestOf(IComments *comments)
{
    QCryptographicHash hash(QCryptographicHash::Md5);
    for (int i = 0; i < comments->Count(); ++i) {
        tv_stdptr<IComment> comment;
        if (FAILED(comments->Item(i, comment.put())))
            continue;
        int x = 0, y = 0, date[8] = {};
        comment->GetPosition(&x, &y);
        comment->GetDate(&date[0], &date[1], &date[2], &date[3], &date[4], &date[5], &date[6], &date[7]);
        const QString all = QStringList { toQString(comment->GetText()), toQString(comment->GetAuthorName()), QString::number(x), QString::number(y),
            QString::number(date[3]), QString::number(date[4]), QString::number(date[5]), QString::number(date[6]) }.join(QChar(1));
        hash.addData(all.toUtf8());
    }
    return QString::fromLatin1(hash.result().toHex());
}

}

void readThreads(const opc::Package &package, const QString &main, const QString &part, ISlide *slide, ICommentAuthors *authors, IKDrawingDataMgr *pictures)
{
    const QString threads = partOf(package, part, kThreads);
    xml::Reader r(threads.isEmpty() ? QByteArray() : package.read(threads));
    tv_stdptr<IComments> comments;
    if (!authors || !r.readRoot() || FAILED(slide->getComments(comments.put())))
        return;
    QHash<QString, std::pair<QString, QString>> names;
    const QString known = partOf(package, main, kThreadAuthors);
    xml::Reader people(known.isEmpty() ? QByteArray() : package.read(known));
    if (people.readRoot()) {
        for (xml::Children child(people); child.next();) {
            if (const QString id = people.string("id"_x); !names.contains(id)) // as it is written
                names.insert(id, { people.string("name"_x), people.string("initials"_x) });
        }
    }
    for (xml::Children child(r); child.next();) {
        if (r.name() != "cm"_x)
            continue;
        QString parent;
        std::vector<Remark> thread;
        readRemark({ r, &package, threads, pictures }, slide, &thread);
        constexpr int64_t Steps = 30; // of each remark; a part of a few kilobytes may hold a million
        if (!Budget::take(Steps * int64_t(thread.size())))
            break;
        for (const Remark &remark : thread) {
            tv_stdptr<IComment> comment;
            if (FAILED(comments->Add(comment.put())))
                return;
            const auto [name, initials] = names.value(remark.author, { QStringLiteral("?"), {} });
            signComment(comment.get(), authors, name.trimmed().isEmpty() ? QStringLiteral("?") : name, initials); // none would be whoever sits here
            comment->SetText(wstr(remark.text));
            comment->SetPosition(remark.place.x(), remark.place.y());
            const QDateTime date = remark.date.toLocalTime();
            const QDate day = date.date();
            const QTime time = date.time();
            if (date.isValid())
                comment->SetDate(day.year(), day.month(), day.dayOfWeek(), day.day(), time.hour(), time.minute(), time.second(), time.msec());
            zav::RawParts raw = remark.raw;
            raw.append({ QStringLiteral("thread"), QStringLiteral("place"), QString(), zbase::byteSource(placeText(comment.get())) });
            // How ordinary comments say what they answer, and how far their time is from that of Greenwich.
            const QString answered = parent.isEmpty() ? QString() : QStringLiteral("<p15:parentCm %1/>").arg(parent);
            const QString info = QStringLiteral("<p:extLst xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\">"
                                                "<p:ext uri=\"{C676402C-5697-4E1C-873F-D02D1690AC5C}\"><p15:threadingInfo "
                                                "xmlns:p15=\"http://schemas.microsoft.com/office/powerpoint/2012/main\" timeZoneBias=\"%1\">"
                                                "%2</p15:threadingInfo></p:ext></p:extLst>")
                                     .arg(QString::number(timeZoneBias(date.isValid() ? date : QDateTime::currentDateTime())), answered);
            raw.append({ QStringLiteral("cm"), QStringLiteral("extLst"), QString(), zbase::byteSource(info.toUtf8()) });
            if (parent.isEmpty())
                parent = QStringLiteral("authorId=\"%1\" idx=\"%2\"").arg(comment->GetAuthorId()).arg(comment->GetIndex());
            if (zav::KDTDAtom *record = recordOf(comment.get()))
                record->setRawParts(raw);
        }
    }
    tv_stdptr<IComment> first;
    if (!comments->Count() || FAILED(comments->Item(0, first.put())))
        return;
    if (zav::KDTDAtom *record = recordOf(first.get())) {
        zav::RawParts raw = record->rawParts();
        raw.append({ QLatin1String(kMark), digestOf(comments.get()), QString(), zbase::byteSource({}) });
        record->setRawParts(raw);
    }
}

bool leadsToThreads(const opc::Relationships &ways)
{
    return std::any_of(ways.begin(), ways.end(), [](const opc::Relationship &way) { return way.type == QLatin1String(kThreads); });
}

static const zav::RawParts::Part *partNamed(const zav::RawParts &raw, const char *name)
{
    const auto found = std::find_if(raw.parts().begin(), raw.parts().end(), [name](const auto &part) { return part.name == QLatin1String(name); });
    return found == raw.parts().end() ? nullptr : &*found;
}

static QString attributeOf(IComment *comment, const char *name)
{
    const zav::KDTDAtom *record = recordOf(comment);
    const zav::RawParts::Part *kept = record ? record->rawParts().find(QStringLiteral("attributes/thread"), QLatin1String(name)) : nullptr;
    return kept ? QString::fromUtf8(kept->bytes->read()) : QString();
}

bool areThreadsAsRead(const std::vector<ISlide *> &slides, const zav::RawParts &document)
{
    if (staysNameless(document))
        return false;
    QSet<QString> known;
    for (ISlide *slide : slides) {
        tv_stdptr<IComments> comments;
        tv_stdptr<IComment> first;
        const bool isEmpty = FAILED(slide->getComments(comments.put())) || !comments || FAILED(comments->Item(0, first.put()));
        const bool hadSome = partNamed(slide->getRecord()->rawParts(), kThreads);
        if (isEmpty && hadSome)
            return false; // the last one was removed
        if (isEmpty)
            continue;
        const zav::KDTDAtom *record = recordOf(first.get());
        const QString id = attributeOf(first.get(), "id");
        // Copies of a slide need threads of their own.
        if (!hadSome || known.contains(id) || !record || !record->rawParts().find(QLatin1String(kMark), digestOf(comments.get())))
            return false;
        known.insert(id);
    }
    return !known.isEmpty() && partNamed(document, kThreadAuthors);
}

/// A list of extensions without theirs; empty when there is no other.
static QByteArray withoutExtension(const QByteArray &markup)
{
    xml::Reader reader(markup);
    const QByteArray list = reader.readRoot() ? reader.withoutAlternatives() : QByteArray();
    xml::Reader extensions(list);
    if (list.isNull() || !extensions.readRoot())
        return {};
    QByteArray rest;
    const char *done = list.constData();
    int count = 0;
    for (xml::Children child(extensions); child.next();) {
        if (extensions.string("uri"_x) != QLatin1String(kThreadsExtension)) {
            ++count;
            continue;
        }
        const std::string_view whole = extensions.whole();
        rest.append(done, int(whole.data() - done));
        done = whole.data() + whole.size();
    }
    return count ? rest + done : QByteArray();
}

zav::RawParts withoutThreads(const zav::RawParts &raw)
{
    const auto isPart = [](const zav::RawParts::Part &part) { return part.name == QLatin1String(kThreads) || part.name == QLatin1String(kThreadAuthors); };
    if (std::none_of(raw.parts().begin(), raw.parts().end(), isPart))
        return raw;
    zav::RawParts rest;
    for (zav::RawParts::Part part : raw.parts()) {
        if (isPart(part))
            continue;
        if (const QByteArray list = part.name == QLatin1String("extLst") ? part.bytes->read() : QByteArray(); list.contains(kThreadsExtension))
            part.bytes = zbase::byteSource(withoutExtension(list));
        rest.append(part);
    }
    return rest;
}

QByteArray withThreads(const QByteArray &extensions, const opc::Relationships &ways)
{
    const auto way = std::find_if(ways.begin(), ways.end(), [](const opc::Relationship &one) { return one.type == QLatin1String(kThreads); });
    if (way == ways.end() || extensions.contains(kThreadsExtension))
        return extensions;
    const QByteArray own = QByteArray("<p:ext uri=\"") + kThreadsExtension + "\"><p188:commentRel xmlns:p188=\"" + kSpace + "\" r:id=\""
        + way->id.toUtf8() + "\"/></p:ext>";
    xml::Reader reader("<all>" + extensions + "</all>");
    QByteArray all = reader.readRoot() ? reader.withoutAlternatives() : QByteArray();
    all = all.mid(int(strlen("<all>")), all.size() - int(strlen("<all></all>")));
    const int end = all.lastIndexOf("</");
    return end >= 0 && xml::isReadable(all.insert(end, own)) ? all : "<p:extLst>" + own + "</p:extLst>";
}

// ---- Writing

static std::vector<tv_stdptr<IComment>> commentsOf(ISlide *slide)
{
    std::vector<tv_stdptr<IComment>> all;
    tv_stdptr<IComments> comments;
    for (int i = 0; SUCCEEDED(slide->getComments(comments.put())) && comments && i < comments->Count(); ++i) {
        tv_stdptr<IComment> comment;
        if (SUCCEEDED(comments->Item(i, comment.put())))
            all.push_back(comment);
    }
    return all;
}

/// The same for the same words, so that saving twice gives the same file.
static QString idFor(const QString &words) { return QUuid::createUuidV5(QUuid(), words).toString().toUpper(); }

ThreadWriter::ThreadWriter(const std::vector<ISlide *> &slides, const zav::RawParts &document)
    : m_isNameless(staysNameless(document))
{
    const zav::RawParts::Part *known = m_isNameless ? nullptr : partNamed(document, kThreadAuthors);
    if (m_isNameless)
        add({ idFor(kNamelessAuthor), kNamelessAuthor, kNamelessInitials });
    QSet<QByteArray> said; // what people think of a remark names them as well
    for (ISlide *slide : slides) {
        for (const tv_stdptr<IComment> &comment : commentsOf(slide)) {
            const zav::KDTDAtom *record = recordOf(comment.get());
            for (size_t i = 0; record && i < record->rawParts().parts().size(); ++i) {
                for (const QByteArray &value : QByteArray(record->rawParts().parts()[i].bytes->read()).replace('\'', '"').split('"'))
                    said.insert(value);
            }
        }
    }
    xml::Reader people(known ? known->bytes->read() : QByteArray());
    if (people.readRoot()) {
        for (xml::Children child(people); child.next();) {
            const QString id = people.string("id"_x), name = people.string("name"_x);
            if (!said.contains(id.toUtf8()))
                continue;
            const QString account = people.string("providerId"_x);
            add({ id, name, {} }, !account.isEmpty() && account != QLatin1String("None"));
            m_knownAuthors.push_back(people.fragment());
        }
    }
    for (ISlide *slide : slides) {
        for (const tv_stdptr<IComment> &comment : commentsOf(slide)) {
            m_isUsed = m_isUsed || !attributeOf(comment.get(), "authorId").isEmpty();
            authorOf(comment.get());
        }
    }
}

void ThreadWriter::add(const Author &author, bool hasAccount)
{
    if (!m_byId.contains(author.id)) // the first one counts
        m_byId.insert(author.id, m_authors.size());
    if (!hasAccount && !m_byName.contains(author.name)) // what is written here has none, and may not get another one's
        m_byName.insert(author.name, m_authors.size());
    m_authors.push_back(author);
}

QString ThreadWriter::authorOf(IComment *comment)
{
    if (m_isNameless)
        return m_authors.front().id;
    const QString kept = attributeOf(comment, "authorId"), name = toQString(comment->GetAuthorName());
    const auto find = [this](const QHash<QString, size_t> &places, const QString &wanted) {
        const auto place = places.constFind(wanted);
        return place == places.constEnd() ? nullptr : &m_authors[*place];
    };
    const Author *known = find(m_byId, kept);
    // Whoever changes another one's words signs them.
    const bool isSignedAnew = known && !known->name.isEmpty() && known->name != name;
    if (kept.isEmpty() || isSignedAnew)
        known = find(m_byName, name);
    if (known)
        return known->id;
    QString id = kept.isEmpty() || isSignedAnew ? idFor(name) : kept;
    while (m_byId.contains(id)) // anybody can work out the usual one, and would sign with this name
        id = idFor(id);
    add({ id, name, toQString(comment->GetAuthorInitials()) });
    return m_authors.back().id;
}

QByteArray ThreadWriter::authors() const
{
    xml::Writer out;
    out.start("p188:authorLst").attribute("xmlns:p188", kSpace);
    for (const QByteArray &author : m_knownAuthors)
        out.raw(author);
    for (size_t i = m_knownAuthors.size(); i < m_authors.size(); ++i) {
        out.empty("p188:author")
            .attribute("id", m_authors[i].id)
            .attribute("name", m_authors[i].name)
            .attribute("initials", m_authors[i].initials)
            .attribute("userId", m_authors[i].name)
            .attribute("providerId", "None");
    }
    return out.finish();
}

/// The place of each one's first remark among them; its own for those that begin a thread.
static std::vector<size_t> beginnings(const std::vector<tv_stdptr<IComment>> &comments)
{
    static const QRegularExpression answered(QStringLiteral("parentCm authorId=\"(\\d+)\" idx=\"(\\d+)\""));
    std::vector<size_t> first;
    QHash<std::pair<int, int>, size_t> known; // by author and number: a slide may have thousands
    for (size_t i = 0; i < comments.size(); ++i) {
        first.push_back(i);
        const zav::KDTDAtom *record = recordOf(comments[i].get());
        const zav::RawParts::Part *kept = record ? record->rawParts().find(QStringLiteral("cm"), QStringLiteral("extLst")) : nullptr;
        const QRegularExpressionMatch match = answered.match(kept ? QString::fromUtf8(kept->bytes->read()) : QString());
        if (match.hasMatch())
            first[i] = known.value({ match.capturedRef(1).toInt(), match.capturedRef(2).toInt() }, i);
        known.insert({ comments[i]->GetAuthorId(), comments[i]->GetIndex() }, first[i]);
    }
    return first;
}

/// Ordinary comments have the time of whoever wrote them, and most say how far that is from Greenwich; else it is ours.
static QDateTime inUtc(const dml::WriteContext &comment, const QDate &day, const QTime &time)
{
    constexpr int Minute = 60;
    static const QRegularExpression bias(QStringLiteral("timeZoneBias=\"(-?\\d{1,4})\""));
    const zav::RawParts::Part *kept = comment.raw->find(QStringLiteral("cm"), QStringLiteral("extLst"));
    const QRegularExpressionMatch match = bias.match(kept ? QString::fromUtf8(kept->bytes->read()) : QString());
    return match.hasMatch() ? QDateTime(day, time, Qt::UTC).addSecs(match.capturedRef(1).toInt() * Minute) : QDateTime(day, time).toUTC();
}

void ThreadWriter::begin(dml::WriteContext &c, const char *element, IComment *comment)
{
    // Other copies of the file may say whose remark has which id, and each author counts his own.
    QString id = m_isNameless ? QString() : attributeOf(comment, "id");
    const int number = m_isNameless ? 0 : comment->GetIndex();
    while (id.isEmpty() || m_taken.contains(id))
        id = idFor(id + QStringLiteral("%1 %2 %3").arg(authorOf(comment)).arg(number).arg(m_taken.size()));
    m_taken.insert(id);
    c.xml.start(element).attribute("id", id).attribute("authorId", authorOf(comment));
    m_isNameless ? writeAttributes(c, "thread", { "id", "authorId", "likes", "assignedTo" }) : writeAttributes(c, "thread", { "id", "authorId" });
    int year, month, weekDay, day, hour, minute, second, millisecond;
    QDateTime date(QDate(2000, 1, 1), QTime(0, 0), Qt::UTC); // they must have one
    if (SUCCEEDED(comment->GetDate(&year, &month, &weekDay, &day, &hour, &minute, &second, &millisecond)))
        date = inUtc(c, QDate(year, month, day), QTime(hour, minute, second, millisecond));
    c.xml.attribute("created", date.toString(QStringLiteral("yyyy-MM-ddTHH:mm:ss.zzz")));
}

QString wordsOf(IComment *comment)
{
    return toQString(comment->GetText()).replace(QLatin1String("\r\n"), QLatin1String("\n"));
}

void ThreadWriter::writeText(dml::WriteContext &c, IComment *comment) const
{
    const QString text = wordsOf(comment);
    const QByteArray kept = dml::keptMarkup(c, "thread/txBody");
    xml::Reader reader(kept);
    QString was;
    if (reader.readRoot())
        readText(reader, &was);
    if (!kept.isEmpty() && was == text) {
        c.xml.raw(kept);
    } else {
        c.xml.start("p188:txBody").empty("a:bodyPr").empty("a:lstStyle");
        for (const QString &line : text.split(QLatin1Char('\n'))) {
            c.xml.start("a:p");
            if (!line.isEmpty()) {
                c.xml.start("a:r").start("a:t").text(line);
                c.xml.end();
                c.xml.end();
            }
            c.xml.end();
        }
        c.xml.end();
    }
    if (!m_isNameless)
        dml::writeKept(c, "thread/extLst"); // who thinks what of it
}

/// What the thread is about, which may have got another number.
static void writeAnchor(dml::WriteContext &c, ISlide *slide, uint32_t slideId)
{
    static const QRegularExpression number(QStringLiteral("\\bsldId=\"\\d*\"")), creation(QStringLiteral("creationId\\b[^>]*\\bval=\"(\\d+)\""));
    const QString now = QStringLiteral("sldId=\"%1\"").arg(slideId);
    for (const zav::RawParts::Part &part : c.raw->parts()) {
        const bool isAnchor = part.owner.startsWith(QLatin1String("thread/")) && part.owner.endsWith(part.name) && part.name != QLatin1String("txBody")
            && part.name != QLatin1String("extLst") && part.name != QLatin1String("pos");
        if (isAnchor) {
            c.xml.raw(QString::fromUtf8(dml::keptMarkup(c, part.owner.toUtf8().constData())).replace(number, now).toUtf8());
            return;
        }
    }
    const zav::RawParts::Part *extensions = slide->getRecord()->rawParts().find(QStringLiteral("cSld/extLst"), QStringLiteral("extLst"));
    const QString created = creation.match(extensions ? QString::fromUtf8(extensions->bytes->read()) : QString()).captured(1);
    c.xml.start("pc:sldMkLst").attribute("xmlns:pc", "http://schemas.microsoft.com/office/powerpoint/2013/main/command").empty("pc:docMk");
    c.xml.empty("pc:sldMk").attribute("cId", created.isEmpty() ? QStringLiteral("0") : created).attribute("sldId", int64_t(slideId));
    c.xml.end();
}

void ThreadWriter::write(dml::WriteContext &c, ISlide *slide, uint32_t slideId)
{
    c.xml.start("p188:cmLst")
        .attribute("xmlns:a", "http://schemas.openxmlformats.org/drawingml/2006/main")
        .attribute("xmlns:r", "http://schemas.openxmlformats.org/officeDocument/2006/relationships")
        .attribute("xmlns:p188", kSpace);
    const std::vector<tv_stdptr<IComment>> comments = commentsOf(slide);
    const std::vector<size_t> first = beginnings(comments);
    std::vector<std::vector<size_t>> replies(comments.size());
    for (size_t i = 0; i < comments.size(); ++i) {
        if (first[i] != i)
            replies[first[i]].push_back(i);
    }
    const zav::RawParts none;
    const auto rawOf = [&none](IComment *comment) {
        const zav::KDTDAtom *record = recordOf(comment);
        return record ? &record->rawParts() : &none;
    };
    for (size_t i = 0; i < comments.size(); ++i) {
        if (first[i] != i)
            continue;
        IComment *comment = comments[i].get();
        c.raw = rawOf(comment);
        begin(c, "p188:cm", comment);
        writeAnchor(c, slide, slideId);
        const zav::RawParts::Part *place = c.raw->find(QStringLiteral("thread"), QStringLiteral("place"));
        if (place && place->bytes->read() == placeText(comment)) {
            dml::writeKept(c, "thread/pos");
        } else {
            int x = 0, y = 0;
            comment->GetPosition(&x, &y);
            c.xml.empty("p188:pos").attribute("x", int64_t(x * EmuPerTwip)).attribute("y", int64_t(y * EmuPerTwip));
        }
        if (!replies[i].empty()) {
            c.xml.start("p188:replyLst");
            for (const size_t reply : replies[i]) {
                c.raw = rawOf(comments[reply].get());
                begin(c, "p188:reply", comments[reply].get());
                writeText(c, comments[reply].get());
                c.xml.end();
            }
            c.xml.end();
            c.raw = rawOf(comment);
        }
        writeText(c, comment);
        c.xml.end();
    }
    c.xml.end();
}

}
