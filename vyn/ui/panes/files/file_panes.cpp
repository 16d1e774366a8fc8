/*
 * Builds two panes beside the document, one listing backup copies and one the images in the user's
 * picture folder. Both hand a shared list widget a function that finds the entries; the widget
 * runs it again when it is shown or its window becomes active, so the list follows the disk
 * without watching it. Activating an entry calls the function stored with it. Thumbnails are read
 * one after another in the background and kept by file and time, so that a refilled list shows
 * known ones at once.
 */
#include "vyn/ui/panes/files/file_panes.h"

#include "core/app/command/command_factory.h"
#include "core/app/style/style.h"
#include "core/app/window/main_window.h"
#include "core/drawing/picture_files.h"
#include "core/runtime/thread_pool.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/gate/gate.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/commands/insert/picture_files.h"

#include <QCoreApplication>
#include <QDir>
#include <QImageReader>
#include <QLabel>
#include <QListWidget>
#include <QLocale>
#include <QPainter>
#include <QPersistentModelIndex>
#include <QPushButton>
#include <QQueue>
#include <QStandardPaths>
#include <QUrl>
#include <QVBoxLayout>

#include <functional>

// The context is fixed because FileList has no Q_OBJECT: its tr() would look under QWidget's
// context instead.
static QString translated(const char *source)
{
    return QCoreApplication::translate("vyn_vynuil", source);
}

namespace {

/// A double click or Enter opens an entry.
class FileList : public QWidget {
public:
    struct Entry {
        QString title, tip;
        std::function<void()> open;
        // Stays empty for entries without a thumbnail; isFile() is then false and fill() sets no
        // icon.
        QFileInfo picture = {};
    };
    using Entries = QVector<Entry>;

    // Keeps find without calling it. The first entries come with the Show event, through fill().
    FileList(const QString &title, std::function<Entries()> find, const QString &whenEmpty, QWidget *parent)
        : QWidget(parent)
        , m_find(std::move(find))
        , m_list(new QListWidget(this))
        , m_whenEmpty(new QLabel(whenEmpty, this))
    {
        auto *column = new QVBoxLayout(this);
        column->setContentsMargins(px(8), px(8), px(8), px(8));
        column->addWidget(m_list, 1);
        // Both widgets may stretch over the same space, since fill() shows one and hides the
        // other.
        column->addWidget(m_whenEmpty, 1);
        m_whenEmpty->setWordWrap(true);
        m_whenEmpty->setAlignment(Qt::AlignTop);
        m_list->setAccessibleName(title);
        m_list->setFrameShape(QFrame::NoFrame);
        m_list->setWordWrap(true);
        connect(m_list, &QListWidget::itemActivated, this, [this](QListWidgetItem *item) {
            const int row = m_list->row(item);
            // The row is also the index into m_entries, because fill() adds one item for each
            // entry in the same order.
            if (row < m_entries.size())
                std::function<void()>(m_entries[row].open)(); // the list may be filled anew meanwhile
        });
    }
    void showPictures()
    {
        m_list->setViewMode(QListView::IconMode);
        m_list->setIconSize(QSize(px(96), px(72)));
        // A cell leaves 16 units beside the icon's width of 96 and 8 beside its height of 72, plus
        // two lines of text for the title.
        m_list->setGridSize(QSize(px(112), px(80) + 2 * fontMetrics().height()));
        m_list->setResizeMode(QListView::Adjust);
        // Icon mode would let people drag the items about; this keeps them on the grid.
        m_list->setMovement(QListView::Static);
    }
    void addButton(const QString &title, std::function<void()> press)
    {
        auto *button = new QPushButton(title, this);
        // The list is filled again after the press, so that whatever it changed shows at once.
        connect(button, &QPushButton::clicked, this, [this, press = std::move(press)] { press(), fill(); });
        layout()->addWidget(button);
    }

private:
    bool event(QEvent *event) override
    {
        // Other programs add files, too.
        if (event->type() == QEvent::Show || event->type() == QEvent::WindowActivate)
            fill();
        return QWidget::event(event);
    }
    void fill()
    {
        const KVApplication *running = KVApplication::getInstance();
        // Without a running program and its settings nothing is searched, and the text for an
        // empty list appears.
        m_entries = running && running->settings() ? m_find() : Entries();
        m_list->clear();
        // The queue holds rows of the list just cleared, so it has to go along with it. A picture
        // still being read isn't known yet and is queued again under its new row.
        m_unread.clear();
        for (const Entry &entry : m_entries) {
            auto *item = new QListWidgetItem(entry.title, m_list);
            item->setToolTip(entry.tip);
            if (!entry.picture.isFile())
                continue;
            const auto known = m_pictures.constFind(keyOf(entry.picture));
            // A picture not read yet gets a transparent one of full size, which keeps its place in
            // the layout.
            item->setIcon(known != m_pictures.constEnd() ? *known : QIcon(QPixmap::fromImage(emptyPicture(m_list->iconSize()))));
            if (known == m_pictures.constEnd())
                m_unread.enqueue(m_list->count() - 1);
        }
        m_list->setVisible(!m_entries.isEmpty());
        m_whenEmpty->setVisible(m_entries.isEmpty());
        readNextPicture();
    }
    /// One after the other: saving needs the threads, too.
    void readNextPicture()
    {
        // One read runs at a time, and a hidden list starts none. The chain takes up again with
        // the next Show event, which calls fill().
        if (m_isReading || m_unread.isEmpty() || !isVisible())
            return;
        m_isReading = true;
        const int row = m_unread.dequeue();
        // A persistent index turns invalid when the list is cleared, whereas a plain row number
        // would then point at some other file.
        m_read = m_list->model()->index(row, 0);
        const QFileInfo &file = m_entries[row].picture;
        // Key, path and size are copied, as a refill may replace m_entries meanwhile. This part
        // makes just a QImage; QPixmap belongs to the GUI thread, so the icon is left to the
        // returned function.
        const auto look = [this, key = keyOf(file), path = file.filePath(), size = m_list->iconSize()]() -> std::function<void()> {
            return [=, picture = smallPicture(path, size)] { showPicture(key, picture); };
        };
        inBackground(this, look, file.filePath());
    }
    void showPicture(const QString &key, const QImage &picture)
    {
        const QIcon icon(QPixmap::fromImage(picture));
        // The picture is kept even if the list was filled anew during the read. In that case
        // m_read is invalid and setData() changes nothing.
        m_pictures.insert(key, icon);
        m_list->model()->setData(m_read, icon, Qt::DecorationRole);
        // Must be reset before the next call, which would otherwise return at once and end the
        // chain.
        m_isReading = false;
        readNextPicture();
    }
    // A file that is saved again gets another key, so its old thumbnail is no longer found and it
    // is read anew.
    static QString keyOf(const QFileInfo &file) { return file.filePath() + file.lastModified().toString(Qt::ISODateWithMs); }
    static QImage emptyPicture(const QSize &size)
    {
        QImage image(size, QImage::Format_ARGB32_Premultiplied);
        // A new QImage holds arbitrary memory until it is filled.
        image.fill(Qt::transparent);
        return image;
    }
    /// All are equally large, so that nothing moves when they come.
    static QImage smallPicture(const QString &path, const QSize &room)
    {
        const QImage picture = drawing::smallPicture(path, room);
        QImage image = emptyPicture(room);
        // Centred across and set on the lower edge: in a room of 96 by 72, a picture of 96 by 54
        // starts at 0, 18 and one of 60 by 72 at 18, 0. A null picture draws nothing and leaves
        // the empty one.
        QPainter(&image).drawImage((room.width() - picture.width()) / 2, room.height() - picture.height(), picture);
        return image;
    }

    const std::function<Entries()> m_find;
    QListWidget *m_list;
    QLabel *m_whenEmpty;
    Entries m_entries;
    QHash<QString, QIcon> m_pictures; ///< read before, by file and time
    QQueue<int> m_unread; ///< rows
    QPersistentModelIndex m_read; ///< whose picture is being read
    bool m_isReading = false;
};

KVApplication *program()
{
    return KVApplication::getInstance();
}

void openBackupFile(const QString &path) { program()->presentations()->startOpening(path, {}); }

QString pictureFolder() { return QStandardPaths::writableLocation(QStandardPaths::PicturesLocation); }

template <class Command> using Pane = KCommandRegistration<Command, KxMainWindow>;
const Pane<KxTpVynBackupCommand> backups(u"KxTpVynBackupCommand");
const Pane<KxTpVynClipArtCommand> clipArt(u"KxTpVynClipArtCommand");

}

QWidget *KxTpVynBackupCommand::createExtendedWidget(QWidget *parent)
{
    const auto find = [] {
        FileList::Entries entries;
        for (const QString &folder : backup::folders()) {
            // The title shows the document's name and, on a second line, the time of the copy.
            // Opening takes the path of the copy, not that of the document in the tooltip.
            for (const backup::Copy &copy : backup::findAll(folder))
                entries.append({ QFileInfo(copy.document).fileName() + QLatin1Char('\n') + QLocale().toString(copy.time, QLocale::ShortFormat),
                    copy.document, [path = copy.path] { openBackupFile(path); } });
        }
        return entries;
    };
    auto *list = new FileList(text(), find, translated("There are no backups."), parent);
    // The folder is asked for at each press, so a change in the settings counts without making the
    // pane again.
    list->addButton(translated("Open Folder"), [] { Gate::openOwn(QUrl::fromLocalFile(program()->autoRecoverFolder())); });
    return list;
}

QWidget *KxTpVynClipArtCommand::createExtendedWidget(QWidget *parent)
{
    const auto find = [] {
        // Turns what Qt can read here into name filters, such as "png" into "*.png". QDir compares
        // them without regard to case, so "PHOTO.PNG" is found as well.
        QStringList kinds;
        for (const QByteArray &format : QImageReader::supportedImageFormats())
            kinds.append(QStringLiteral("*.") + QString::fromLatin1(format));
        FileList::Entries entries;
        // Takes files of the folder itself, not of folders below it. Passing the file as the
        // fourth member is what gives the entry its thumbnail.
        for (const QFileInfo &file : QDir(pictureFolder()).entryInfoList(kinds, QDir::Files, QDir::Name | QDir::IgnoreCase))
            entries.append({ file.completeBaseName(), file.absoluteFilePath(), [path = file.absoluteFilePath()] { insertPictureFile(path); }, file });
        return entries;
    };
    auto *list = new FileList(text(), find, translated("Your folder of pictures is empty."), parent);
    list->showPictures();
    list->addButton(translated("Open Folder"), [] { Gate::openOwn(QUrl::fromLocalFile(pictureFolder())); });
    return list;
}
