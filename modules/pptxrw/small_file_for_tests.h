/*
 * Puts small packages together in memory and takes them through the module's reading and its
 * export. A test composes markup with page and box, collects it as parts in a SmallFile and hands
 * the finished bytes to readBytes; savedBytes brings a presentation back to bytes. In both
 * directions the module only sees a medium, which names a file or carries a stream.
 */
#pragma once
// Little presentation files, and reading and writing them as the program does: through the entries of the module.
#include "core/base/filter_medium.h"
#include "core/base/module_loader.h"
#include "core/base/stream.h"
#include "core/markup/content_events.h"
#include "core/markup/filter_service.h"
#include "core/markup/snapshot.h"
#include "core/markup/package.h"
#include "vyn/model/document/presentation_for_tests.h"

#include <gtest/gtest.h>

#include <QBuffer>
#include <QRegularExpression>

namespace pptxrw_test {

inline HRESULT read(TestPresentation &presentation, tagFILTERMEDIUM &medium, IKFilterEventNotify *notifier = nullptr)
{
    const KFilterMediumGuardian guardian(medium);
    return readDocument(QStringLiteral("pptxrw"), &medium, static_cast<IPresentation *>(presentation.document.get()), notifier);
}

inline HRESULT readFile(TestPresentation &presentation, const QString &path)
{
    tagFILTERMEDIUM medium;
    medium.kind = MediumFile;
    medium.name = bstrFrom(path);
    return read(presentation, medium);
}

inline HRESULT readBytes(
    TestPresentation &presentation, const QByteArray &bytes, IKFilterEventNotify *notifier = nullptr)
{
    tagFILTERMEDIUM medium;
    medium.kind = MediumStream;
    createStreamOnBytes(bytes, &medium.stream);
    return read(presentation, medium, notifier);
}

/// Null when it fails.
inline QByteArray savedBytes(TestPresentation &presentation, uint32_t format = 0xFFF00001)
{
    zbase::tv_stdptr<IStream> stream;
    createStreamOnBytes({}, stream.put());
    tagFILTERMEDIUM medium;
    medium.kind = MediumStream;
    // The copy adds a reference and detach gives it to the medium, so that stream can still be
    // read after the export, whatever becomes of the medium's own.
    medium.stream = zbase::tv_stdptr<IStream>(stream).detach();
    KModule module(QStringLiteral("pptxrw"));
    auto *write = module.load() ? module.resolve<FilterSnapshot>("filterpluginExportSnapshot") : nullptr;
    const KFilterMediumGuardian guardian(medium);
    return SUCCEEDED(writeNow(write, format, nullptr, static_cast<IPresentation *>(presentation.document.get()), &medium))
        ? readWholeStream(stream.get())
        : QByteArray();
}

/// Parts of a presentation, written by hand.
class SmallFile {
public:
    using Ways = std::vector<std::pair<const char *, QString>>;

    void add(const QString &part, const char *type, const QString &content, const Ways &ways = {})
    {
        const QString spaces =
            QStringLiteral(" xmlns:p=\"http://schemas.openxmlformats.org/presentationml/2006/main\" "
                           "xmlns:a=\"http://schemas.openxmlformats.org/drawingml/2006/main\" "
                           "xmlns:r=\"http://schemas.openxmlformats.org/officeDocument/2006/relationships\"");
        // The declarations go right behind the root's name: with p:sld and no attributes, the
        // first hit is the closing bracket at index 6. The content has to begin with its root
        // element, as an XML declaration in front would get them instead.
        const int name = content.indexOf(QRegularExpression("[ >/]"));
        m_writer.add(part,
            QLatin1String("application/vnd.openxmlformats-officedocument.presentationml.") + type + "+xml",
            (content.left(name) + spaces + content.mid(name)).toUtf8());
        setWays(part, ways);
    }
    void addPlain(const QString &part, const QByteArray &bytes, const Ways &ways = {})
    {
        m_writer.add(part, QStringLiteral("application/x-test"), bytes);
        setWays(part, ways);
    }
    QByteArray bytes()
    {
        // Closes the package, so this comes after the last part. A failure counts against the test
        // but doesn't stop it.
        EXPECT_TRUE(m_writer.finish());
        return m_buffer.data();
    }

private:
    void setWays(const QString &part, const Ways &ways)
    {
        opc::Relationships relationships;
        for (const auto &[kind, target] : ways) {
            const QString standard = QStringLiteral("http://schemas.openxmlformats.org/officeDocument/2006/relationships/");
            // A kind with :// in it is a full type; others are names below the standard address.
            // The last value marks targets outside the package: a hyperlink, an address, a file:
            // name or a path that starts by climbing two levels. So ../media/a.bin is inside and
            // ../../a.bin outside.
            relationships.append({ relationships.freeId(), strstr(kind, "://") ? QString::fromLatin1(kind) : standard + QLatin1String(kind), target,
                !qstrcmp(kind, "hyperlink") || target.contains(QLatin1String("://")) || target.startsWith(QLatin1String("file:")) || target.startsWith(QLatin1String("../../")) });
        }
        m_writer.setRelationships(part, relationships);
    }
    struct Buffer : QBuffer {
        Buffer() { open(QIODevice::WriteOnly); }
    };
    // Has to stand before m_writer: members are built in this order, and the writer is given a
    // device that is already open.
    Buffer m_buffer;
    opc::PackageWriter m_writer { &m_buffer };
};

/// A shape with text. `inside` stands in p:nvPr, `more` in p:cNvPr.
inline QString box(int id, const QString &inside, const QString &more = {})
{
    // The number goes into every %1. The other two are filled in one call, so that a %3 within the
    // inserted markup stays as it is.
    return QStringLiteral(
        "<p:sp><p:nvSpPr><p:cNvPr id=\"%1\" name=\"%1\">%3</p:cNvPr><p:cNvSpPr/><p:nvPr>%2</p:nvPr></p:nvSpPr><p:spPr/>"
        "<p:txBody><a:bodyPr/><a:p><a:r><a:t>text %1</a:t></a:r></a:p></p:txBody></p:sp>")
        .arg(id)
        .arg(inside, more);
}

inline QString page(const char *root, const QString &shapes, const QString &more = {})
{
    // The result declares no namespaces, as SmallFile::add puts them in. The last argument lands
    // behind p:cSld, still inside the root.
    return QStringLiteral("<p:%1><p:cSld><p:spTree>%2</p:spTree></p:cSld>%3</p:%1>").arg(root, shapes, more);
}

}
