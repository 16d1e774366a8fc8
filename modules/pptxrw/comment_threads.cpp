#include "modules/pptxrw/comment_threads.h"

#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/markup/package.h"
#include "core/markup/xml_reader.h"
#include "modules/pptxrw/kept.h"
#include "vyn/model/records/comment_authors.h"
#include "vyn/model/records/comments.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide.h"

#include <QCryptographicHash>
#include <QDateTime>

#include <algorithm>

namespace pptxrw {

using namespace xml::literals;
using zbase::tv_stdptr;

namespace {

constexpr char kThreads[] = "http://schemas.microsoft.com/office/2018/10/relationships/comments";
constexpr char kAuthors[] = "http://schemas.microsoft.com/office/2018/10/relationships/authors";
/// By which the markup of a slide names its threads.
constexpr char kThreadsExtension[] = "{6950BFC3-D8DA-4A85-94F7-54DA5524770B}";
constexpr char kMark[] = "threads";

struct Remark {
    QString author, text;
    QDateTime date;
    QPoint place; ///< twips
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

/// Where the shape lies that they are about.
QPoint placeOfShape(ISlide *slide, unsigned id)
{
    const VynShapeTree *tree = slide->getShapeTree();
    for (int i = 0; tree && i < tree->childCount(); ++i) {
        if (tree->childAt(i)->id() == id)
            return (tree->childAt(i)->offset() / EmuPerTwip).toPoint();
    }
    return {};
}

/// A thread, the first remark first.
std::vector<Remark> readThread(xml::Reader &r, ISlide *slide)
{
    std::vector<Remark> all(1);
    const auto begin = [&r](Remark *remark) {
        remark->author = r.string("authorId"_x);
        remark->date = QDateTime::fromString(r.string("created"_x), Qt::ISODateWithMs);
        remark->date.setTimeSpec(Qt::UTC);
    };
    begin(&all[0]);
    for (xml::Children child(r); child.next();) {
        switch (r.name()) {
        case "txBody"_x: readText(r, &all[0].text); break;
        case "pos"_x: all[0].place = QPoint(int(r.integer("x"_x) / EmuPerTwip), int(r.integer("y"_x) / EmuPerTwip)); break;
        case "replyLst"_x:
            for (xml::Children reply(r); reply.next();) {
                Remark remark;
                begin(&remark);
                for (xml::Children detail(r); detail.next();) {
                    if (r.name() == "txBody"_x)
                        readText(r, &remark.text);
                }
                all.push_back(remark);
            }
            break;
        case "deMkLst"_x:
            for (xml::Children about(r); about.next();) {
                if (r.name() != "docMk"_x && r.name() != "sldMk"_x && r.has("id"_x))
                    all[0].place = placeOfShape(slide, unsigned(r.integer("id"_x)));
            }
            break;
        }
    }
    for (Remark &remark : all)
        remark.place = all[0].place;
    return all;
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

void readThreads(const opc::Package &package, const QString &main, const QString &part, ISlide *slide, ICommentAuthors *authors)
{
    const QString threads = partOf(package, part, kThreads);
    xml::Reader r(threads.isEmpty() ? QByteArray() : package.read(threads));
    tv_stdptr<IComments> comments;
    if (!authors || !r.readRoot() || FAILED(slide->getComments(comments.put())))
        return;
    QHash<QString, std::pair<QString, QString>> names;
    const QString known = partOf(package, main, kAuthors);
    xml::Reader people(known.isEmpty() ? QByteArray() : package.read(known));
    if (people.readRoot()) {
        for (xml::Children child(people); child.next();)
            names.insert(people.string("id"_x), { people.string("name"_x), people.string("initials"_x) });
    }
    for (xml::Children child(r); child.next();) {
        if (r.name() != "cm"_x)
            continue;
        QString parent;
        for (const Remark &remark : readThread(r, slide)) {
            tv_stdptr<IComment> comment;
            if (FAILED(comments->Add(comment.put())))
                return;
            const auto [name, initials] = names.value(remark.author, { QStringLiteral("?"), {} });
            signComment(comment.get(), authors, name, initials);
            comment->SetText(wstr(remark.text));
            comment->SetPosition(remark.place.x(), remark.place.y());
            const QDateTime date = remark.date.toLocalTime();
            const QDate day = date.date();
            const QTime time = date.time();
            if (date.isValid())
                comment->SetDate(day.year(), day.month(), day.dayOfWeek(), day.day(), time.hour(), time.minute(), time.second(), time.msec());
            zav::KDTDAtom *record = recordOf(comment.get());
            if (parent.isEmpty()) {
                parent = QStringLiteral("authorId=\"%1\" idx=\"%2\"").arg(comment->GetAuthorId()).arg(comment->GetIndex());
            } else if (record) { // how ordinary comments say what they answer
                zav::RawParts raw = record->rawParts();
                const QString answer = QStringLiteral("<p:extLst xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\">"
                                                      "<p:ext uri=\"{C676402C-5697-4E1C-873F-D02D1690AC5C}\"><p15:threadingInfo "
                                                      "xmlns:p15=\"http://schemas.microsoft.com/office/powerpoint/2012/main\" timeZoneBias=\"0\">"
                                                      "<p15:parentCm %1/></p15:threadingInfo></p:ext></p:extLst>").arg(parent);
                raw.append({ QStringLiteral("cm"), QStringLiteral("extLst"), QString(), zbase::byteSource(answer.toUtf8()) });
                record->setRawParts(raw);
            }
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

bool areThreadsAsRead(const std::vector<ISlide *> &slides)
{
    bool hasSome = false;
    for (ISlide *slide : slides) {
        tv_stdptr<IComments> comments;
        tv_stdptr<IComment> first;
        const bool isEmpty = FAILED(slide->getComments(comments.put())) || !comments || FAILED(comments->Item(0, first.put()));
        const zav::RawParts &kept = slide->getRecord()->rawParts();
        if (isEmpty && withoutThreads(kept).parts().size() != kept.parts().size())
            return false; // the last one was removed
        if (isEmpty)
            continue;
        const zav::KDTDAtom *record = recordOf(first.get());
        if (!record || !record->rawParts().find(QLatin1String(kMark), digestOf(comments.get())))
            return false;
        hasSome = true;
    }
    return hasSome;
}

/// A list of extensions without theirs; empty when there is no other.
static QByteArray withoutExtension(QByteArray list)
{
    const int start = list.lastIndexOf('<', list.indexOf(kThreadsExtension)), close = list.indexOf("ext>", start);
    if (start > 0 && close > 0)
        list.remove(start, close + 4 - start);
    return list.contains("uri=") ? list : QByteArray();
}

zav::RawParts withoutThreads(const zav::RawParts &raw)
{
    const auto isPart = [](const zav::RawParts::Part &part) { return part.name == QLatin1String(kThreads) || part.name == QLatin1String(kAuthors); };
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

}
