#pragma once
// Objects of other programs: a file behind a picture of it. The markup of their shape is all there is; whoever asks reads it
// anew.
#include "core/base/byte_source.h"
#include "core/base/types.h"

#include <QByteArray>
#include <QImage>
#include <QString>

#include <functional>

namespace chart {
class Node;
}
namespace drawing {
class AbstractShape;
}

struct EmbeddedFile {
    QString name; ///< its ending tells what can open it; of a linked file the whole path
    QByteArray bytes;
    bool isLinked = false;
    QString item {}; ///< of a linked file: the part of it that is shown; of presentations the number of a slide
};

/// What a linked object leads to, and how it is shown.
struct KVynOleLinkRecord {
    enum Option { Pasted = 0x4, UpdatesByItself = 0x100, ShownAsIcon = 0x1000, NeverByItself = 0x2000 };

    drawing::AbstractShape *object = nullptr; ///< lives on by itself
    QString progId, linkFile, linkItem; ///< item: a part of the file, may be empty
    QString iconFile;
    int iconIndex = 0;
    QString iconLabel;
    int options = 0;
    QString extra; ///< carried along
};

/// A face over the markup of a shape, for one call. What changes it belongs into a transaction.
class KVynOleCoreObject {
public:
    static bool isObject(const drawing::AbstractShape *shape);
    explicit KVynOleCoreObject(drawing::AbstractShape *shape);

    /// Puts the file behind a picture, which stands for it from now on.
    static void embed(drawing::AbstractShape *picture, const EmbeddedFile &file, bool asIcon, const QString &label = {});

    /// "Excel.Sheet.12"; from the class of what is stored where the markup has none.
    QString progId() const;
    bool isLinked() const;
    bool isIcon() const;
    /// Without a name when only the program that made it can tell what it is.
    EmbeddedFile file() const;
    /// Its name alone, for menus: they ask several times, and the file may be as long as a film.
    QString fileName() const;
    /// What many objects may share: the file as it is stored, or the address of a linked one. Null without any.
    zbase::ByteSourcePtr content() const;
    /// The file as old documents store objects: with the class of its program around it. Empty for linked ones.
    QByteArray storage() const;
    /// Another version of the same file, and what it looks like now. Null picture: the old one stays.
    HRESULT replace(const QByteArray &file, const QImage &picture = {});

    KVynOleLinkRecord GetLinkRecord() const;
    /// File, item, label and whether it updates by itself. E_FAIL when the object isn't linked.
    HRESULT SetLinkRecord(const KVynOleLinkRecord &record);
    /// A picture with that label instead of the content. An empty file takes the sign for the object's kind of file.
    HRESULT SetIconDisplay(const QString &iconFile, int index, const QString &label);
    /// What it holds instead of a sign for it.
    HRESULT SetContentDisplay(const QImage &picture);
    /// EMU: of what is seen, before the slide makes it larger or smaller.
    QSizeF contentSize() const;
    /// What is seen of it. The frame keeps its place and width, that of a sign its centre.
    HRESULT SetPresentationPicture(const QImage &picture);
    /// Leaves nothing but the picture.
    void becomePicture();

private:
    struct Markup;
    Markup read() const;
    void edit(const std::function<void(chart::Node &)> &changeObject);
    void showPicture(const QSizeF &natural);

    drawing::AbstractShape *const m_shape;
};

/// A file with the class of its program around it, as old documents store objects.
/// chart: in a small package, where the file holds its data. Other programs keep it until somebody changes these.
QByteArray storedObject(const QByteArray &file, const QString &progId, const QByteArray &chart = {});
constexpr char kChartStream[] = "Chart";
