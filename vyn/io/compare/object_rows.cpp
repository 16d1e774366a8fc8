// What other programs made: embedded files, controls, and projects of macros.
#include "vyn/io/compare/comparers.h"

#include "core/base/storage.h"
#include "core/drawing/control_object.h"
#include "core/store/raw_parts.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/all_pages.h"
#include "vyn/model/document/macros.h"
#include "vyn/model/document/presentation.h"

#include <algorithm>
#include <map>

using zbase::tv_stdptr;

namespace {

// Does no comparing itself, so callers must already know that the two sides differ.
KCmpDiffNode leaf(const QString &name, const QString &first, const QString &second)
{
    KCmpDiffNode node(name);
    node.setValues(first, second);
    return node;
}

/// All bytes count; as values both are told as text, as far as they are one.
KCmpDiffNode compareBytes(const QByteArray &first, const QByteArray &second, const char *length, const char *content)
{
    // Different lengths settle the matter, and only the two sizes are told. The content name is
    // thus used just for arrays of equal size.
    if (first.size() != second.size())
        return leaf(QLatin1String(length), QString::number(first.size()), QString::number(second.size()));
    // The comparison covers the whole arrays, but fromUtf8 on a plain char pointer stops at the
    // first zero byte. The three bytes 41 00 01 (hex) are therefore told as "A".
    return first == second ? KCmpDiffNode() : leaf(QLatin1String(content), QString::fromUtf8(first.constData()), QString::fromUtf8(second.constData()));
}

// ------------------------------------------------------------------------------------------------------------- storages

struct Element {
    QString name;
    uint32_t type = 0;
};

// Lists names and types in the order in which the storage enumerates them, which compareStorage
// relies on to form its pairs. A storage that can't be enumerated gives an empty list.
std::vector<Element> elementsOf(IStorage &storage)
{
    tv_stdptr<IEnumSTATSTG> all;
    std::vector<Element> elements;
    if (FAILED(storage.EnumElements(0, nullptr, 0, all.put())))
        return elements;
    // Asks for one element at a time and stops at anything other than S_OK. The record is cleared
    // after each round, so that no freed name pointer stays in it.
    for (STATSTG stat; all->Next(1, &stat, nullptr) == S_OK; stat = {}) {
        elements.push_back({ toQString(stat.pwcsName), stat.type });
        // The enumerator allocates the name and leaves it to the caller to free, so this must come
        // after the name was read and once per element.
        CoTaskMemFree(stat.pwcsName);
    }
    return elements;
}

KCmpDiffNode compareStream(IStorage &first, IStorage &second, const QString &name)
{
    const auto read = [&name](IStorage &storage) {
        tv_stdptr<IStream> stream;
        // STGM_READ is zero, so the exclusive flag alone asks for reading; structured storage
        // wants that sharing mode for elements opened inside another storage. A stream that can't
        // be opened is read as empty bytes.
        return SUCCEEDED(storage.OpenStream(wstr(name), nullptr, STGM_SHARE_EXCLUSIVE, 0, stream.put())) ? readWholeStream(stream.get()) : QByteArray();
    };
    return compareBytes(read(first), read(second), "streamLength", "streambuffer");
}

// Walks both storages in step and calls itself for storages within storages. Elements are paired
// by position and not looked up by name, so one inserted early shifts every later pair.
KCmpDiffNode compareStorage(IStorage &first, IStorage &second, const QString &name)
{
    KCmpDiffNode node(name), children(QStringLiteral("storageChilds"));
    const std::vector<Element> one = elementsOf(first), other = elementsOf(second);
    // Only positions that exist on both sides are compared here; what the longer side has beyond
    // them is told once, after the loop.
    for (size_t i = 0; i < std::min(one.size(), other.size()); ++i) {
        KCmpDiffNode child(QStringLiteral("storageChild"));
        const QString &element = one[i].name;
        child.addIfDiffers(compareWString(element, other[i].name, QStringLiteral("pwcsName")));
        child.addIfDiffers(compareUInt(one[i].type, other[i].type, QStringLiteral("type")));
        // Contents are read only when name and type agree, because both sides are opened by the
        // first side's name and in the way its type asks for.
        if (!child.differs && one[i].type == STGTY_STREAM) {
            child.addIfDiffers(compareStream(first, second, element));
        } else if (!child.differs && one[i].type == STGTY_STORAGE) {
            tv_stdptr<IStorage> a, b;
            first.OpenStorage(wstr(element), nullptr, STGM_SHARE_EXCLUSIVE, nullptr, 0, a.put());
            second.OpenStorage(wstr(element), nullptr, STGM_SHARE_EXCLUSIVE, nullptr, 0, b.put());
            // The result replaces the child, which has no differences yet at this point, and the
            // nested storage keeps the name storageChild. If only one side opens, that alone is
            // told; if neither does, nothing is.
            child = a && b ? compareStorage(*a, *b, child.name) : compareBool(a.get(), b.get(), QStringLiteral("hasstorageChild"));
        }
        children.addIfDiffers(child);
    }
    // Says which side has more elements, not how many or which ones. With 3 and 2 elements, two
    // pairs are compared and then true and false are told for the third.
    if (one.size() != other.size())
        children.addIfDiffers(makeBoolDiff(one.size() > other.size(), other.size() > one.size(), QStringLiteral("hasStorageChild")));
    node.addIfDiffers(children);
    return node;
}

// ------------------------------------------------------------------------------------------------------------- controls

QSize extentOf(IKControlObject &control)
{
    // A default QSize is -1 by -1, so if the call leaves it untouched, the control still differs
    // from one whose extent is 0 by 0.
    QSize size;
    control.GetExtent(&size);
    return size;
}

KCmpDiffNode compareSides(const RECT &first, const RECT &second, const char *name)
{
    KCmpDiffNode node(QString::fromLatin1(name));
    node.addIfDiffers(compareInt(first.bottom, second.bottom, QStringLiteral("bottom")));
    node.addIfDiffers(compareInt(first.left, second.left, QStringLiteral("left")));
    node.addIfDiffers(compareInt(first.right, second.right, QStringLiteral("right")));
    node.addIfDiffers(compareInt(first.top, second.top, QStringLiteral("top")));
    return node;
}

// The getter is a template argument, so one function serves each row whose value is a rectangle,
// and the row only supplies the name.
template <HRESULT (IKControlObject::*Get)(RECT *)> KCmpDiffNode asSides(IKControlObject &first, IKControlObject &second, const CmpRow<IKControlObject> &row)
{
    // Both start at zero because the results of the calls are not looked at: a getter that writes
    // nothing counts as an empty rectangle at the origin.
    RECT one {}, other {};
    (first.*Get)(&one);
    (second.*Get)(&other);
    return compareSides(one, other, row.name);
}

KCmpDiffNode compareExtent(IKControlObject &first, IKControlObject &second, const CmpRow<IKControlObject> &row)
{
    const QSize one = extentOf(first), other = extentOf(second);
    KCmpDiffNode node(QLatin1String(row.name));
    node.addIfDiffers(compareInt(one.width(), other.width(), QStringLiteral("w")));
    node.addIfDiffers(compareInt(one.height(), other.height(), QStringLiteral("h")));
    return node;
}

// Works in two passes with the same getter: index -1 asks for the number of rectangles, then
// indexes from 0 fetch them one by one.
KCmpDiffNode compareBoundPolyGen(IKControlObject &first, IKControlObject &second, const CmpRow<IKControlObject> &row)
{
    constexpr int Number = -1;
    RECT one {}, other {};
    const int count = first.GetBoundPolyGen(Number, &one);
    KCmpDiffNode node = compareInt(count, second.GetBoundPolyGen(Number, &other), QStringLiteral("boundPolyGenNum"));
    // Unequal counts end the comparison, since the loop below uses the first side's count for
    // both. Only boundPolyGenNum is told then.
    if (node.differs)
        return node;
    // The node made for the equal counts is used again as the parent of the rectangles and so
    // needs the name of the row.
    node.name = QLatin1String(row.name);
    for (int i = 0; i < count; ++i) {
        // Cleared in every round, so that a call that writes nothing can't leave the rectangle of
        // the round before in place.
        one = other = {};
        first.GetBoundPolyGen(i, &one);
        second.GetBoundPolyGen(i, &other);
        node.addIfDiffers(compareSides(one, other, "rect"));
    }
    return node;
}

int typeOf(IKControlObject &control)
{
    // Stays -2 if the call writes nothing.
    int type = -2;
    control.GetType(&type);
    return type;
}

}

template <> CmpRows<IKControlObject> cmpRows()
{
    static constexpr CmpRow<IKControlObject> rows[] = {
        { "extent", compareExtent },
        { "Rect", asSides<&IKControlObject::GetRect> },
        { "type", asInt<&typeOf> },
        { "maxBoundRect", asSides<&IKControlObject::GetMaxBoundRect> },
        { "boundPolyGen", compareBoundPolyGen },
    };
    return rows;
}

// ---------------------------------------------------------------------------------------------------------- the callers

KCmpDiffNode compareOleObject(drawing::AbstractShape &first, drawing::AbstractShape &second)
{
    // Shapes that are not both embedded objects are compared by that fact alone, and two ordinary
    // shapes show no difference. The wrappers below are made only for shapes that passed this
    // test.
    const bool hasFirst = KVynOleCoreObject::isObject(&first), hasSecond = KVynOleCoreObject::isObject(&second);
    if (!hasFirst || !hasSecond)
        return compareBool(hasFirst, hasSecond, QStringLiteral("hasOleItemId"));
    // These are the Windows values DVASPECT_CONTENT and DVASPECT_ICON, so the report tells an
    // object shown as an icon as 4 and any other as 1.
    constexpr int Content = 1, Icon = 4;
    const KVynOleCoreObject one(&first), other(&second);
    // Each file is fetched once, and both its name and its bytes are taken from that copy.
    const EmbeddedFile file1 = one.file(), file2 = other.file();
    KCmpDiffNode object(QStringLiteral("oleObj")), properties(QStringLiteral("OleObjProp"));
    properties.addIfDiffers(compareInt(one.isIcon() ? Icon : Content, other.isIcon() ? Icon : Content, QStringLiteral("Dvaspect")));
    properties.addIfDiffers(compareInt(one.isLinked(), other.isLinked(), QStringLiteral("oleObjType")));
    properties.addIfDiffers(compareWString(one.progId(), other.progId(), QStringLiteral("progId")));
    properties.addIfDiffers(compareWString(file1.name, file2.name, QStringLiteral("fileName")));
    properties.addIfDiffers(compareBytes(file1.bytes, file2.bytes, "ILockBytesLen", "ILockBytesContent"));
    object.addIfDiffers(properties);
    return object;
}

/// How slides come, what moves on them, films and the looks of tables are told by value. The small picture of a file shows only what
/// the rest tells, and how somebody last looked at a presentation is no part of it.
static bool isToldElsewhere(const zav::RawParts::Part &part)
{
    // Each ending begins with a slash, so it has to fill the last piece of the name: "a/thumbnail"
    // matches, "a/mythumbnail" does not.
    const auto is = [&part](const char *type) { return part.name.endsWith(QLatin1String(type)); };
    return part.owner.startsWith(QLatin1String("transition")) || part.owner.startsWith(QLatin1String("timing"))
        || part.owner.endsWith(QLatin1String("/mediaDigest")) || is("/thumbnail") || is("/tableStyles") || is("/viewProps");
}

/// The values of controls, web pages and the like, which only their own programs know.
static QByteArray partsIn(const zav::RawParts &kept)
{
    QByteArrayList all;
    for (const zav::RawParts::Part &part : kept.parts()) {
        // Parts without bytes or without a content type are left out here, though compareKept
        // still counts them by name. The name goes in front of the bytes, so equal bytes under
        // another name count as a difference.
        if (part.bytes && !part.contentType.isEmpty() && !isToldElsewhere(part))
            all.append(part.name.toUtf8() + part.bytes->read());
    }
    std::sort(all.begin(), all.end()); // each program names them in another order
    return all.join();
}

// Compares in two ways: how often each part name occurs on either side, then the contents of the
// parts as one block. The counts tell which part is missing or extra, which the block can't show.
KCmpDiffNode compareKept(const zav::RawParts &first, const zav::RawParts &second, const QString &name)
{
    // A new entry starts at 0 and 0, so a name found on one side only is compared as, say, 1
    // against 0.
    std::map<QString, std::pair<int, int>> counts;
    const auto count = [&counts](const zav::RawParts &kept, int std::pair<int, int>::*side) {
        // The bool adds 1 or 0. A part that is told elsewhere still makes an entry, but one that
        // stays at 0 on that side.
        for (const zav::RawParts::Part &part : kept.parts())
            counts[part.name].*side += !isToldElsewhere(part);
    };
    count(first, &std::pair<int, int>::first);
    count(second, &std::pair<int, int>::second);
    KCmpDiffNode node(name);
    // The map goes through the names in sorted order, so the report doesn't depend on the order of
    // the parts. Only the last piece of a name is told: "a/b/c" appears as "c".
    for (const auto &[part, count] : counts)
        node.addIfDiffers(compareInt(count.first, count.second, part.section(QLatin1Char('/'), -1)));
    node.addIfDiffers(compareBytes(partsIn(first), partsIn(second), "partsLength", "partsContent"));
    return node;
}

// Macros are compared in two forms: the storage of the VBA project, element by element, and the
// text that macrosOf gives for the presentation and its pages.
KCmpDiffNode compareMacros(IPresentation &first, IPresentation &second, const CmpRow<IPresentation> &row)
{
    const auto storageOf = [](IPresentation &presentation) {
        tv_stdptr<IUnknown> storage;
        presentation.getVBAStorage(storage.put());
        return storage ? zbase::queryInterface<IStorage>(storage.get()) : tv_stdptr<IStorage>();
    };
    const auto textOf = [](IPresentation &presentation) {
        // The text can only be had from a KPresentation. Any other implementation of the interface
        // gives an empty text here, while its storage is still compared.
        auto *own = dynamic_cast<KPresentation *>(&presentation);
        QString text = own ? macrosOf(own) : QString();
        for (ISlideBase *page : own ? allPages(own) : std::vector<ISlideBase *>())
            text += macrosOf(page);
        return text;
    };
    const auto one = storageOf(first), other = storageOf(second);
    KCmpDiffNode all;
    // With storages on both sides the row's own name is used, otherwise the name for presence. Two
    // presentations without a storage add nothing.
    all.addIfDiffers(one && other ? compareStorage(*one, *other, QLatin1String(row.name)) : compareBool(one.get(), other.get(), QLatin1String(row.missing)));
    all.addIfDiffers(compareWString(textOf(first), textOf(second), QStringLiteral("macros")));
    return all;
}
