// What other programs left in a file: their storages, and the objects that they made.
#include "vyn/io/compare/comparers.h"

#include "core/base/storage.h"
#include "core/drawing/shape.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/document/presentation_operations.h"

using zbase::tv_stdptr;

namespace {

constexpr uint32_t ForReading = 0x10; // and nobody else writes

/// An element of a storage; its name is freed with it.
struct Element : STATSTG {
    Element() : STATSTG() { }
    ~Element() { CoTaskMemFree(pwcsName); }
    Element(const Element &) = delete;
    QString name() const { return toQString(pwcsName); }
};

tv_stdptr<IStream> streamIn(IStorage &storage, const QString &name)
{
    tv_stdptr<IStream> stream;
    storage.OpenStream(wstr(name), nullptr, ForReading, 0, stream.put());
    return stream;
}

QByteArray bytesOf(IStream &stream)
{
    STATSTG state {};
    constexpr uint32_t WithoutName = 1;
    stream.Stat(&state, WithoutName);
    QByteArray bytes(int(state.cbSize), '\0');
    uint32_t got = 0;
    stream.Read(bytes.data(), uint32_t(bytes.size()), &got);
    bytes.truncate(int(got));
    return bytes;
}

/// Contents are told as text up to the first zero, which says enough to find them.
KCmpDiffNode compareBytes(const QByteArray &first, const QByteArray &second, const QString &length, const QString &content)
{
    if (first.size() != second.size())
        return compareInt(first.size(), second.size(), length);
    KCmpDiffNode node(content);
    if (first != second)
        node.setValues(QString::fromUtf8(first.constData()), QString::fromUtf8(second.constData()));
    return node;
}

}

KCmpDiffNode compareStorage(IStorage &first, IStorage &second, const QString &name)
{
    KCmpDiffNode node(name);
    tv_stdptr<IEnumSTATSTG> ones, others;
    if (FAILED(first.EnumElements(0, nullptr, 0, ones.put())) || FAILED(second.EnumElements(0, nullptr, 0, others.put())))
        return compareBool(ones.get(), others.get(), QStringLiteral("hasEnumElements"));
    KCmpDiffNode children(QStringLiteral("storageChilds"));
    for (;;) {
        Element one, other;
        const bool isOne = ones->Next(1, &one, nullptr) == S_OK, isOther = others->Next(1, &other, nullptr) == S_OK;
        if (!isOne || !isOther) {
            if (isOne != isOther)
                children.addIfDiffers(makeBoolDiff(isOne, isOther, QStringLiteral("hasStorageChild")));
            break;
        }
        KCmpDiffNode child(QStringLiteral("storageChild"));
        child.addIfDiffers(compareWString(one.name(), other.name(), QStringLiteral("pwcsName")));
        child.addIfDiffers(compareUInt(one.type, other.type, QStringLiteral("type")));
        tv_stdptr<IStorage> inner1, inner2;
        if (child.differs) {
            children.addIfDiffers(child);
            continue;
        }
        if (one.type == STGTY_STORAGE) {
            first.OpenStorage(one.pwcsName, nullptr, ForReading, nullptr, 0, inner1.put());
            second.OpenStorage(other.pwcsName, nullptr, ForReading, nullptr, 0, inner2.put());
            if (inner1 && inner2)
                child = compareStorage(*inner1, *inner2, QStringLiteral("storageChild"));
        } else {
            const auto stream1 = streamIn(first, one.name()), stream2 = streamIn(second, other.name());
            if (stream1 && stream2)
                child.addIfDiffers(compareBytes(bytesOf(*stream1), bytesOf(*stream2), QStringLiteral("streamLength"), QStringLiteral("streambuffer")));
        }
        children.addIfDiffers(child);
    }
    node.addIfDiffers(children);
    return node;
}

KCmpDiffNode compareMacros(IPresentation &first, IPresentation &second, const CmpRow<IPresentation> &row)
{
    tv_stdptr<IUnknown> one, other;
    first.getVBAStorage(one.put());
    second.getVBAStorage(other.put());
    const auto storage1 = zbase::queryInterface<IStorage>(one.get()), storage2 = zbase::queryInterface<IStorage>(other.get());
    if (!storage1 || !storage2)
        return compareBool(storage1.get(), storage2.get(), QLatin1String(row.missing));
    return compareStorage(*storage1, *storage2, QLatin1String(row.name));
}

KCmpDiffNode compareOleObjects(drawing::AbstractShape &first, drawing::AbstractShape &second)
{
    const KVynOleCoreObject one(&first), other(&second);
    const EmbeddedFile file1 = one.file(), file2 = other.file();
    const KVynOleLinkRecord link1 = one.GetLinkRecord(), link2 = other.GetLinkRecord();
    KCmpDiffNode node(QStringLiteral("oleObj")), values(QStringLiteral("OleObjProp"));
    values.addIfDiffers(compareInt(one.isIcon(), other.isIcon(), QStringLiteral("Dvaspect")));
    values.addIfDiffers(compareInt(one.isLinked(), other.isLinked(), QStringLiteral("oleObjType")));
    values.addIfDiffers(compareWString(one.progId(), other.progId(), QStringLiteral("progId")));
    values.addIfDiffers(compareWString(file1.name, file2.name, QStringLiteral("fileName")));
    values.addIfDiffers(compareWString(link1.linkItem, link2.linkItem, QStringLiteral("linkItem")));
    values.addIfDiffers(compareBytes(file1.bytes, file2.bytes, QStringLiteral("ILockBytesLen"), QStringLiteral("ILockBytesContent")));
    node.addIfDiffers(values);
    return node;
}
