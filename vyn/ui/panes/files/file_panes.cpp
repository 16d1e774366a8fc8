#include "vyn/ui/panes/files/file_panes.h"

#include "core/api/enums.h"
#include "core/app/command/command_factory.h"
#include "core/app/style/style.h"
#include "core/app/window/main_window.h"
#include "core/base/strings.h"
#include "core/base/variant.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/application.h"
#include "vyn/application/backup/backup_files.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/slides/slide_base.h"

#include <QCoreApplication>
#include <QDesktopServices>
#include <QDir>
#include <QImageReader>
#include <QLabel>
#include <QListWidget>
#include <QLocale>
#include <QPushButton>
#include <QStandardPaths>
#include <QUrl>
#include <QVBoxLayout>

#include <functional>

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
        QIcon icon = {};
    };
    using Entries = QVector<Entry>;

    FileList(std::function<Entries()> find, const QString &whenEmpty, QWidget *parent)
        : QWidget(parent)
        , m_find(std::move(find))
        , m_list(new QListWidget(this))
        , m_whenEmpty(new QLabel(whenEmpty, this))
    {
        auto *column = new QVBoxLayout(this);
        column->setContentsMargins(px(8), px(8), px(8), px(8));
        column->addWidget(m_list, 1);
        column->addWidget(m_whenEmpty, 1);
        m_whenEmpty->setWordWrap(true);
        m_whenEmpty->setAlignment(Qt::AlignTop);
        m_list->setFrameShape(QFrame::NoFrame);
        m_list->setWordWrap(true);
        connect(m_list, &QListWidget::itemActivated, this, [this](QListWidgetItem *item) {
            const int row = m_list->row(item);
            if (row < m_entries.size())
                std::function<void()>(m_entries[row].open)(); // the list may be filled anew meanwhile
        });
    }
    void showPictures()
    {
        m_list->setViewMode(QListView::IconMode);
        m_list->setIconSize(QSize(px(96), px(72)));
        m_list->setResizeMode(QListView::Adjust);
        m_list->setMovement(QListView::Static);
    }
    void addButton(const QString &title, std::function<void()> press)
    {
        auto *button = new QPushButton(title, this);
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
        m_entries = running && running->settings() ? m_find() : Entries();
        m_list->clear();
        for (const Entry &entry : m_entries) {
            auto *item = new QListWidgetItem(entry.icon, entry.title, m_list);
            item->setToolTip(entry.tip);
        }
        m_list->setVisible(!m_entries.isEmpty());
        m_whenEmpty->setVisible(m_entries.isEmpty());
    }

    const std::function<Entries()> m_find;
    QListWidget *m_list;
    QLabel *m_whenEmpty;
    Entries m_entries;
};

KVApplication *program()
{
    return KVApplication::getInstance();
}

void openBackupFile(const QString &path) { program()->presentations()->startOpening(path, {}); }

QString pictureFolder() { return QStandardPaths::writableLocation(QStandardPaths::PicturesLocation); }
void insertClipArt(const QString &path)
{
    const auto page = selection::page();
    zbase::tv_stdptr<vynoldapi::Shapes> shapes;
    zbase::tv_stdptr<vynoldapi::Shape> added;
    IKCoreObject *document = static_cast<vynoldapi::_Presentation *>(program()->activePresentation());
    constexpr float Usual = -1;
    if (page && SUCCEEDED(createShapes(document, page->getShapeTree(), shapes.put()))
        && SUCCEEDED(shapes->AddPicture(zbase::tv_bstr(path).get(), oldapi::zavFalse, oldapi::zavTrue, Usual, Usual, Usual, Usual, added.put())))
        added->Select(KVariant(true));
}

template <class Command> using Pane = KCommandRegistration<Command, KxMainWindow>;
const Pane<KxTpVynBackupCommand> backups(u"KxTpVynBackupCommand");
const Pane<KxTpVynClipArtCommand> clipArt(u"KxTpVynClipArtCommand");

}

QWidget *KxTpVynBackupCommand::createExtendedWidget(QWidget *parent)
{
    const auto find = [] {
        FileList::Entries entries;
        for (const backup::Copy &copy : backup::findAll(program()->autoRecoverFolder()))
            entries.append({ QFileInfo(copy.document).fileName() + QLatin1Char('\n') + QLocale().toString(copy.time, QLocale::ShortFormat),
                copy.document, [path = copy.path] { openBackupFile(path); } });
        return entries;
    };
    auto *list = new FileList(find, translated("There are no backups."), parent);
    list->addButton(translated("Open Folder"), [] { QDesktopServices::openUrl(QUrl::fromLocalFile(program()->autoRecoverFolder())); });
    return list;
}

QWidget *KxTpVynClipArtCommand::createExtendedWidget(QWidget *parent)
{
    const auto find = [] {
        QStringList kinds;
        for (const QByteArray &format : QImageReader::supportedImageFormats())
            kinds.append(QStringLiteral("*.") + QString::fromLatin1(format));
        FileList::Entries entries;
        for (const QFileInfo &file : QDir(pictureFolder()).entryInfoList(kinds, QDir::Files, QDir::Name | QDir::IgnoreCase))
            entries.append({ file.completeBaseName(), file.absoluteFilePath(), [path = file.absoluteFilePath()] { insertClipArt(path); },
                QIcon(file.absoluteFilePath()) }); // read when it is painted
        return entries;
    };
    auto *list = new FileList(find, translated("Your folder of pictures is empty."), parent);
    list->showPictures();
    list->addButton(translated("Open Folder"), [] { QDesktopServices::openUrl(QUrl::fromLocalFile(pictureFolder())); });
    return list;
}
