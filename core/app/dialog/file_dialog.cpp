#include "core/app/dialog/file_dialog.h"

#include "core/app/dialog/answer_map.h"
#include "core/app/dialog/message_box.h"
#include "core/app/popup/popup.h"
#include "core/app/style/style.h"
#include "core/base/file_endings.h"
#include "core/base/files_beside.h"
#include "core/base/new_file.h"
#include "core/base/ptr.h"
#include "core/base/temporary_files.h"
#include "core/drawing/picture_files.h"
#include "core/paint/picture_formats.h"
#include "core/runtime/file_dialog_parameters.h"
#include "core/runtime/name_list.h"
#include "core/runtime/thread_pool.h"

#include <QAbstractItemView>
#include <QCheckBox>
#include <QCompleter>
#include <QDir>
#include <QFileDialog>
#include <QFileInfo>
#include <QFileSystemModel>
#include <QGridLayout>
#include <QHash>
#include <QHeaderView>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListView>
#include <QMouseEvent>
#include <QPointer>
#include <QPushButton>
#include <QRegularExpression>
#include <QSettings>
#include <QSortFilterProxyModel>
#include <QStandardPaths>
#include <QStyledItemDelegate>
#include <QTimer>
#include <QTreeView>
#include <QUrl>

#include <memory>

namespace {

/// "Pictures (*.png *.jpg)": what stands in brackets.
QStringList patternsOf(const QString &filterEntry)
{
    return filterEntry.section(QLatin1Char('('), -1).section(QLatin1Char(')'), 0, 0).split(QLatin1Char(' '), Qt::SkipEmptyParts);
}

/// Leaves out the files that tell who has a document open: they stand beside it and look like one.
class DocumentsOnly : public QSortFilterProxyModel {
public:
    using QSortFilterProxyModel::QSortFilterProxyModel;
    /// In place of the model's own: that one reads each pattern anew for each file, which took half a minute in large folders.
    void showKinds(const QStringList &patterns)
    {
        QStringList names;
        for (const QString &pattern : patterns)
            names.append(QRegularExpression::wildcardToRegularExpression(pattern));
        m_names = QRegularExpression(names.join(QLatin1Char('|')), QRegularExpression::CaseInsensitiveOption);
        files()->setNameFilters({});
        invalidateFilter();
    }
    bool filterAcceptsRow(int row, const QModelIndex &parent) const override
    {
        if (m_isReading && row >= Many)
            return false;
        const QModelIndex file = sourceModel()->index(row, 0, parent);
        const QString name = file.data().toString();
        return !name.startsWith(QLatin1String("~$")) && (files()->isDir(file) || m_names.match(name).hasMatch());
    }
    /// Here sizes and dates are only words. The files themselves know their order, and that folders come first.
    void sort(int column, Qt::SortOrder order) override
    {
        m_column = column;
        m_order = order;
        if (!m_isReading)
            files()->sort(column, order);
    }
    void setSourceModel(QAbstractItemModel *source) override
    {
        QSortFilterProxyModel::setSourceModel(source);
        // Large folders are sorted and shown in whole once they are read, not again with each second's files.
        connect(files(), &QFileSystemModel::rowsInserted, this, [this](const QModelIndex &folder) {
            constexpr int Unsorted = -1;
            if (!m_isReading && !m_isRead && files()->rowCount(folder) > Many) {
                m_isReading = true;
                files()->sort(Unsorted);
            }
        });
        connect(files(), &QFileSystemModel::rootPathChanged, this, [this] { m_isRead = false; });
        connect(files(), &QFileSystemModel::directoryLoaded, this, [this](const QString &folder) {
            if (folder != files()->rootPath())
                return;
            m_isRead = true;
            if (std::exchange(m_isReading, false))
                files()->sort(m_column, m_order);
        });
    }

    static constexpr int Many = 10000; ///< files that are there at once

private:
    QFileSystemModel *files() const { return static_cast<QFileSystemModel *>(sourceModel()); }

    int m_column = 0;
    Qt::SortOrder m_order = Qt::AscendingOrder;
    bool m_isReading = false, m_isRead = false; ///< a large folder, and the one that is shown
    QRegularExpression m_names;
};

/// What the desktop's own dialogs offer beside the files: where people keep theirs, what they marked in the file manager,
/// memory sticks and servers.
QList<QUrl> usualPlaces()
{
    using Places = QStandardPaths;
    QStringList folders;
    for (const Places::StandardLocation place : { Places::HomeLocation, Places::DesktopLocation, Places::DocumentsLocation, Places::DownloadLocation,
             Places::PicturesLocation, Places::MusicLocation, Places::MoviesLocation })
        folders.append(Places::writableLocation(place));
    static const QRegularExpression address(QStringLiteral("file:///[^\\s\"]+"));
    for (const QString &marks : { Places::writableLocation(Places::GenericConfigLocation) + QStringLiteral("/gtk-3.0/bookmarks"),
             Places::writableLocation(Places::GenericDataLocation) + QStringLiteral("/user-places.xbel") }) {
        QFile file(marks);
        const QString text = file.open(QIODevice::ReadOnly) ? QString::fromUtf8(file.readAll()) : QString();
        for (auto found = address.globalMatch(text); found.hasNext();)
            folders.append(QUrl(found.next().captured()).toLocalFile());
    }
    const QString user = QFileInfo(QDir::homePath()).owner();
    for (const QString &disks : { QStringLiteral("/media/") + user, QStringLiteral("/run/media/") + user,
             Places::writableLocation(Places::RuntimeLocation) + QStringLiteral("/gvfs") }) {
        for (const QString &name : QDir(disks).entryList(QDir::Dirs | QDir::NoDotAndDotDot))
            folders.append(disks + QLatin1Char('/') + name);
    }

    QList<QUrl> places;
    for (const QString &folder : folders) {
        const QUrl place = QUrl::fromLocalFile(QDir::cleanPath(folder));
        if (QFileInfo(folder).isDir() && !places.contains(place))
            places.append(place);
    }
    return places << QUrl(QStringLiteral("file:")); // the whole computer
}

/// The desktop calls the folder of a share "smb-share:server=attic,share=films": people look for "attic/films".
class PlaceNames : public QStyledItemDelegate {
public:
    using QStyledItemDelegate::QStyledItemDelegate;
    QString displayText(const QVariant &name, const QLocale &) const override
    {
        static const QRegularExpression share(QStringLiteral("^[a-z0-9-]+:[a-z]+=")), fact(QStringLiteral("[:,][a-z]+=([^,]*)"));
        const QString text = name.toString();
        if (!text.contains(share))
            return text;
        QStringList facts;
        for (auto found = fact.globalMatch(text); found.hasNext();)
            facts.append(QUrl::fromPercentEncoding(found.next().captured(1).toUtf8()));
        return facts.join(QLatin1Char('/'));
    }
};

/// "fin." is no "fin..pptx".
QString withoutLastDots(QString name)
{
    while (name.endsWith(QLatin1Char('.')))
        name.chop(1);
    return name;
}

/// Its model reads folders in order, and waits for the one that it reads when it is deleted: for ever, if a server doesn't
/// answer. So it stays behind until it has read what comes last.
class FileDialog : public QFileDialog {
public:
    FileDialog(QWidget *parent, const QString &title, const QString &begin, const QString &kinds = {})
        : QFileDialog(goStraightTo(standing(begin), parent), title, standing(begin), kinds)
    {
        auto *files = new DocumentsOnly(this);
        setProxyModel(files);
        connect(this, &QFileDialog::filterSelected, files, [files](const QString &filterEntry) { files->showKinds(patternsOf(filterEntry)); });
        for (QAbstractItemView *view : fileViews())
            view->installEventFilter(this);
        auto *list = findChild<QListView *>(QStringLiteral("listView"));
        list->setLayoutMode(QListView::Batched); // it measures each name
        list->setBatchSize(DocumentsOnly::Many);
        QList<QUrl> places = usualPlaces();
        for (const QUrl &kept : sidebarUrls()) { // what people dragged there
            if (!places.contains(kept) && QFileInfo(kept.toLocalFile()).isDir())
                places.append(kept);
        }
        setSidebarUrls(places);
        auto *side = findChild<QListView *>(QStringLiteral("sidebar"));
        side->setItemDelegate(new PlaceNames(side));
        side->setMinimumWidth(qBound(px(120), side->sizeHintForColumn(0) + px(8), px(200)));
    }
    ~FileDialog() override
    {
        auto *model = findChild<QFileSystemModel *>();
        model->setParent(nullptr);
        QTimer::singleShot(0, model, [model, last = std::make_shared<TemporaryFolder>()] {
            connect(model, &QFileSystemModel::directoryLoaded, model, [model, last](const QString &folder) {
                if (folder == last->path())
                    model->deleteLater();
            });
            model->setRootPath(last->path());
        });
    }

    /// The next one takes the place of that which couldn't be taken.
    void askForAnotherName()
    {
        auto *name = findChild<QLineEdit *>(QStringLiteral("fileNameEdit"));
        name->setFocus();
        name->selectAll();
    }

    /// Asked about what people want to save to.
    std::function<bool(const QString &path)> mayTake = [](const QString &) { return true; };

protected:
    /// The lists keep the Enter key for the file on which the keys stand. Without one, or when none is selected, the name counts.
    bool eventFilter(QObject *watched, QEvent *event) override
    {
        const int key = event->type() == QEvent::KeyPress ? static_cast<QKeyEvent *>(event)->key() : 0;
        const auto *files = key == Qt::Key_Return || key == Qt::Key_Enter ? qobject_cast<QAbstractItemView *>(watched) : nullptr;
        if (!files || (files->selectionModel()->hasSelection() && files->currentIndex().isValid()))
            return QFileDialog::eventFilter(watched, event);
        accept();
        return true;
    }
    /// "Party 3/5" names no folder, nor does "3\5", and quotation marks don't part several files where one is saved.
    void accept() override
    {
        auto *name = findChild<QLineEdit *>(QStringLiteral("fileNameEdit"));
        // The list follows several typed names only in part, and would come first.
        if (name->isModified() && !name->text().isEmpty())
            fileViews().first()->clearSelection();
        if (acceptMode() == AcceptSave) {
            QString typed = name->text().remove(QLatin1Char('"'));
            if (!QFileInfo::exists(directory().filePath(typed))) // else it replaces that one
                typed.replace(QLatin1Char('\\'), QLatin1Char('/'));
            if (typed.contains(QLatin1Char('/')) && !QFileInfo(directory(), typed).dir().exists())
                typed.replace(QLatin1Char('/'), QLatin1Char('-'));
            // Whoever is asked whether a file shall be replaced is to hear its whole name.
            const bool hasAny = !QFileInfo(typed).suffix().isEmpty(), hasKind = hasAny && (nameFilters().size() > 1 || withExtension(typed, nameFilters().value(0), {}) == typed);
            const bool lacksEnding = !typed.isEmpty() && !defaultSuffix().isEmpty() && !hasKind; // "Class 7.b" has none
            if (lacksEnding && !QFileInfo(directory(), typed).isDir())
                typed = withoutLastDots(typed) + QLatin1Char('.') + defaultSuffix();
            name->setText(typed);
        }
        // Before anybody answers whether it shall be replaced.
        const QString chosen = acceptMode() == AcceptSave ? selectedFiles().value(0) : QString();
        if (chosen.isEmpty() || QFileInfo(chosen).isDir() || (isOfferedKind(chosen) && mayTake(chosen) && mayFollowLink(chosen)))
            QFileDialog::accept();
        if (acceptMode() == AcceptSave && isVisible())
            askForAnotherName();
        // A folder was opened. Without a file, the toolkit passes the focus on to "Cancel".
        if (acceptMode() == AcceptOpen && isVisible() && qobject_cast<QPushButton *>(focusWidget())) {
            for (QAbstractItemView *view : fileViews()) {
                if (view->isVisible())
                    view->setFocus();
            }
        }
    }

private:
    /// The toolkit would ask about the link.
    bool mayFollowLink(const QString &path)
    {
        const QString question = questionBeforeReplacing(path, {});
        setOption(DontConfirmOverwrite, !question.isEmpty());
        return question.isEmpty() || zMessageBox(this, question, windowTitle(), BoxYesNo | BoxWarning | BoxSecondDefault) == AnswerYes;
    }
    /// Whoever types the ending of another kind would give away one that only seems to be of it.
    bool isOfferedKind(const QString &path)
    {
        const QStringList kinds = nameFilters();
        const auto fits = [&path](const QString &kind) { return withExtension(path, kind, {}) == path; };
        if (kinds.isEmpty() || !endsAsKnownKind(path) || std::any_of(kinds.begin(), kinds.end(), fits))
            return true;
        const QString name = QFileInfo(path).fileName();
        const QString question = tr("“%1” would be a file of another kind than those in the list, and can't be written here.\n"
                                    "Choose a kind from the list. If that is only its name, type the ending, too: “%2”.");
        zMessageBox(this, withNames(question, { name, QFileInfo(withExtension(path, selectedNameFilter(), {})).fileName() }), windowTitle(), BoxWarning);
        return false;
    }
    /// One of them shows; both have the same selection.
    QList<QAbstractItemView *> fileViews() const
    {
        return { findChild<QAbstractItemView *>(QStringLiteral("listView")), findChild<QAbstractItemView *>(QStringLiteral("treeView")) };
    }
    /// The toolkit would take a folder that isn't there for the name of a file.
    static QString standing(const QString &folder) { return QFileInfo(folder).isDir() ? folder : QDir::homePath(); }
    /// It would first look where the last one ended, and that folder may be the silent one.
    static QWidget *goStraightTo(const QString &begin, QWidget *parent)
    {
        QSettings(QSettings::UserScope, QStringLiteral("QtProject")).setValue(QStringLiteral("FileDialog/lastVisited"), QUrl::fromLocalFile(begin).toString());
        return parent;
    }
};

QString value(IROStringsMap *parameters, const char16_t *name)
{
    return parameters ? mapValue(parameters, name) : QString();
}

PreviewMaker &previewMaker()
{
    static PreviewMaker make = [](const QString &, const std::function<void(const QImage &)> &) {};
    return make;
}

/// Pictures and presentations are known by their looks, not by their names.
void addPreview(QFileDialog &dialog)
{
    if (dialog.acceptMode() != QFileDialog::AcceptOpen || dialog.fileMode() == QFileDialog::Directory)
        return;
    auto *layout = static_cast<QGridLayout *>(dialog.layout());
    const int side = px(200);
    auto *preview = new QLabel(&dialog);
    preview->setFixedWidth(side);
    preview->setAlignment(Qt::AlignCenter);
    // Where they are sought, nothing moves aside when the first one is chosen.
    QSizePolicy room = preview->sizePolicy();
    const QString kinds = dialog.nameFilters().value(0);
    room.setRetainSizeWhenHidden(kinds.contains(QLatin1String("*.png")) || kinds.contains(QLatin1String("*.pptx")));
    preview->setSizePolicy(room);
    preview->hide();
    layout->addWidget(preview, 1, layout->columnCount());
    const auto show = [preview = QPointer<QLabel>(preview), side](const QImage &picture) {
        if (!preview)
            return;
        const bool isLarge = picture.width() > side || picture.height() > side;
        preview->setPixmap(QPixmap::fromImage(isLarge ? picture.scaled(side, side, Qt::KeepAspectRatio, Qt::SmoothTransformation) : picture));
        preview->setVisible(!picture.isNull());
    };
    const auto chosen = std::make_shared<QString>();
    QObject::connect(&dialog, &QFileDialog::currentChanged, preview, [=](const QString &path) {
        *chosen = path;
        previewMaker()({}, {});
        inBackground(preview, [=]() -> std::function<void()> {
            return [=, picture = drawing::smallPicture(path, { side, side })] {
                if (*chosen != path)
                    return;
                show(picture);
                previewMaker()(picture.isNull() ? path : QString(), show);
            };
        }, path);
    });
    QObject::connect(preview, &QObject::destroyed, [] { previewMaker()({}, {}); });
}

/// The list of names below the one that is typed takes the click that closes it. People meant the button or file there. It also has the keys
/// meanwhile, but no use for letters that are composed of several.
class NamesBelow : public QObject {
public:
    explicit NamesBelow(QFileDialog *dialog)
        : QObject(dialog)
        , m_dialog(dialog)
        , m_name(dialog->findChild<QLineEdit *>(QStringLiteral("fileNameEdit")))
    {
        if (m_name && m_name->completer())
            m_name->completer()->popup()->installEventFilter(this);
    }
    bool eventFilter(QObject *list, QEvent *event) override
    {
        if (event->type() == QEvent::Show)
            QTimer::singleShot(0, list, [this, list] { list->installEventFilter(this); }); // before the toolkit's, which takes the click
        if (event->type() == QEvent::InputMethodQuery || event->type() == QEvent::InputMethod)
            return QCoreApplication::sendEvent(m_name, event);
        const auto *mouse = event->type() == QEvent::MouseButtonPress ? static_cast<QMouseEvent *>(event) : nullptr;
        if (!mouse || static_cast<QWidget *>(list)->rect().contains(mouse->pos()))
            return false;
        if (QWidget *meant = m_dialog->childAt(m_dialog->mapFromGlobal(mouse->globalPos())))
            QTimer::singleShot(0, meant, [=, place = mouse->globalPos(), button = mouse->button(), keys = mouse->modifiers()] { click(meant, place, button, keys); });
        return false;
    }

private:
    void click(QWidget *meant, const QPoint &place, Qt::MouseButton button, Qt::KeyboardModifiers keys)
    {
        QWidget *focus = meant;
        while (focus != m_dialog && !(focus->focusPolicy() & Qt::ClickFocus))
            focus = focus->parentWidget();
        if (focus != m_dialog)
            focus->setFocus(Qt::MouseFocusReason);
        const QPoint own = meant->mapFromGlobal(place);
        QMouseEvent press(QEvent::MouseButtonPress, own, place, button, button, keys), release(QEvent::MouseButtonRelease, own, place, button, Qt::NoButton, keys);
        QCoreApplication::sendEvent(meant, &press);
        QCoreApplication::sendEvent(meant, &release);
    }

    QFileDialog *const m_dialog;
    QLineEdit *const m_name;
};

/// Below the files.
QCheckBox *addBox(QFileDialog &dialog, const QString &text)
{
    auto *box = new QCheckBox(text, &dialog);
    auto *layout = static_cast<QGridLayout *>(dialog.layout());
    layout->addWidget(box, layout->rowCount(), 0, 1, -1);
    return box;
}

/// Sizes and dates are readable in whole; names take what is left.
int runReadable(QFileDialog &dialog)
{
    auto *files = dialog.findChild<QTreeView *>(QStringLiteral("treeView"));
    files->header()->setSectionResizeMode(QHeaderView::ResizeToContents);
    files->header()->setSectionResizeMode(0, QHeaderView::Stretch);
    constexpr int Kind = 2; // the name's ending says it, and names of photos need the room
    files->hideColumn(Kind);
    constexpr double MostOfScreen = 0.9; // large letters on small screens
    const QWidget *below = dialog.parentWidget();
    const QSize room = KPopupWidget::getAvailScreenRect(below ? below->mapToGlobal(below->rect().center()) : QCursor::pos()).size();
    dialog.resize(dialog.size().expandedTo({ px(900), px(480) }).boundedTo(room * MostOfScreen));
    addPreview(dialog);
    new NamesBelow(&dialog);
    Q_EMIT dialog.filterSelected(dialog.selectedNameFilter()); // only people's choice says so by itself
    return runModal(&dialog);
}

}

void setPreviewMaker(PreviewMaker make) { previewMaker() = std::move(make); }

QString questionBeforeReplacing(const QString &path, const QString &usual)
{
    const QString other = replacedElsewhere(path);
    return other.isEmpty() ? usual
                           : withNames(QFileDialog::tr("“%1” is a link to “%2”.\nDo you want to replace that file?"), { QFileInfo(path).fileName(), other });
}

bool mayReplace(QWidget *parent, const QString &path, const QString &usual)
{
    const uint32_t flags = BoxYesNo | BoxWarning | (replacedElsewhere(path).isEmpty() ? 0 : BoxSecondDefault | BoxOfStranger);
    return zMessageBox(parent, questionBeforeReplacing(path, usual), parent->windowTitle(), flags) == AnswerYes;
}

bool mayTakeIn(const QStringList &files)
{
    QStringList lines;
    for (const QString &file : files) {
        const QString own = ownFileBehind(file);
        if (own == file)
            lines.append(withFile(QFileDialog::tr("“%1” has a second name on this disk, and may be a private file of yours."), file));
        else if (!own.isEmpty())
            lines.append(withNames(QFileDialog::tr("“%1” is a link to “%2”."), { QFileInfo(file).fileName(), own }));
    }
    if (lines.isEmpty())
        return true;
    lines.append(QFileDialog::tr("Do you want to use it all the same?"));
    return zMessageBox(nullptr, lines.join(QLatin1Char('\n')), {}, BoxYesNo | BoxWarning | BoxSecondDefault | BoxOfStranger) == AnswerYes;
}

QStringList filterEntries(const QString &filter)
{
    QStringList entries;
    const QStringList parts = filter.split(QLatin1Char('|'));
    for (int i = 0; i + 1 < parts.size(); i += 2) {
        QString patterns = parts.at(i + 1);
        if (patterns.isEmpty()) // some end their list with two strokes
            continue;
        patterns.replace(QLatin1Char(';'), QLatin1Char(' '));
        if (patterns == QLatin1String("*.*"))
            patterns = QStringLiteral("*");
        // The patterns may already stand in the description.
        const QString name = parts.at(i).section(QLatin1Char('('), 0, 0).trimmed();
        entries.append(QStringLiteral("%1 (%2)").arg(name, patterns));
    }
    return entries;
}

QString withExtension(const QString &path, const QString &filterEntry, const QString &standard)
{
    QStringList extensions;
    for (const QString &pattern : patternsOf(filterEntry)) {
        if (pattern.startsWith(QLatin1String("*.")) && pattern.size() > 2)
            extensions.append(pattern.mid(1));
    }
    for (const QString &extension : extensions) {
        if (path.endsWith(extension, Qt::CaseInsensitive))
            return path;
    }
    if (!extensions.isEmpty())
        return withoutLastDots(path) + extensions.first();
    if (standard.isEmpty() || !QFileInfo(path).suffix().isEmpty())
        return path;
    return withoutLastDots(path) + (standard.startsWith(QLatin1Char('.')) ? QString() : QStringLiteral(".")) + standard;
}

/// Whoever types another kind's extension wants that kind.
static int filterOfTypedName(const QString &path, const QStringList &filters, int chosen)
{
    if (chosen >= filters.size() || withExtension(path, filters.at(chosen), {}) == path)
        return chosen;
    for (int i = 0; i < filters.size(); ++i) {
        if (!filters.at(i).endsWith(QLatin1String("(*)")) && withExtension(path, filters.at(i), {}) == path)
            return i;
    }
    return chosen;
}

/// Where people keep files of a kind. Films have types of all sorts, so most of its patterns decide.
static QString usualFolder(const QString &kind)
{
    constexpr std::pair<const char *, QStandardPaths::StandardLocation> places[] = {
        { "image/", QStandardPaths::PicturesLocation }, { "video/", QStandardPaths::MoviesLocation }, { "audio/", QStandardPaths::MusicLocation }
    };
    static const QRegularExpression pattern(QStringLiteral("\\*\\.\\w+"));
    QStandardPaths::StandardLocation usual = QStandardPaths::DocumentsLocation;
    QHash<int, int> votes;
    for (auto each = pattern.globalMatch(kind); each.hasNext();) {
        const QString type = kindByName(each.next().captured()).name();
        const auto known = std::find_if(std::begin(places), std::end(places), [&](const auto &place) { return type.startsWith(QLatin1String(place.first)); });
        const auto place = known == std::end(places) ? QStandardPaths::DocumentsLocation : known->second;
        if (++votes[place] > votes.value(usual))
            usual = place;
    }
    const QString folder = QStandardPaths::writableLocation(usual);
    return QFileInfo::exists(folder) ? folder : QDir::homePath();
}

/// Sounds lie elsewhere than pictures: each kind begins where one of its files was found last.
static QHash<QString, QString> s_lastFolders;

static QString firstFolder(const QString &kind)
{
    const QString last = s_lastFolders.value(kind);
    return QFileInfo(last).isDir() ? last : usualFolder(kind);
}

int runFileDialog(int id, IROStringsMap *parameters, IROStringsMap **answer, IUnknown *callback)
{
    if (answer)
        *answer = nullptr;
    const bool save = id == SaveFileBox || id == EncryptedSaveBox, folder = id == FolderBox;
    const QStringList filters = filterEntries(value(parameters, u"Filter"));
    const int filterIndex = qMax(1, value(parameters, u"FilterIndex").toInt());
    const QString extension = value(parameters, u"DefaultExt");

    const QString start = value(parameters, folder ? u"Root" : u"InitialDir");
    FileDialog dialog(dialogParent(), value(parameters, u"Title"), QFileInfo(start).isDir() ? start : firstFolder(filters.value(0)));
    dialog.setAcceptMode(save ? QFileDialog::AcceptSave : QFileDialog::AcceptOpen);
    dialog.setFileMode(folder                                                    ? QFileDialog::Directory
            : save                                                               ? QFileDialog::AnyFile
            : value(parameters, u"Options").toInt(nullptr, 16) & int(KOpenSaveDlgParams::SeveralFiles) ? QFileDialog::ExistingFiles
                                                                                 : QFileDialog::ExistingFile);
    dialog.setOption(QFileDialog::ShowDirsOnly, folder);
    if (!folder && !filters.isEmpty()) {
        dialog.setNameFilters(filters);
        dialog.selectNameFilter(filters.value(filterIndex - 1));
    }
    QString name = value(parameters, save ? u"DefaultFileName" : u"FileName");
    if (name.isEmpty())
        name = value(parameters, u"FileName");
    if (!name.isEmpty()) {
        // A folder may have the bare name: it would be opened instead.
        if (save)
            name = withExtension(name, filters.value(filterIndex - 1), extension);
        dialog.selectFile(name);
    }

    QCheckBox *readOnly = nullptr;
    if (!value(parameters, u"OffersReadOnly").isEmpty())
        readOnly = addBox(dialog, QFileDialog::tr("Open as &read-only"));

    const auto encryption = zbase::queryInterface<IEncryptSaveDlgCallback>(id == EncryptedSaveBox ? callback : nullptr);
    if (encryption) {
        auto *layout = static_cast<QGridLayout *>(dialog.layout());
        auto *button = new QPushButton(QFileDialog::tr("&Password…"), &dialog);
        button->setAutoDefault(false);
        QObject::connect(button, &QPushButton::clicked, &dialog, [encryption] { encryption->showEncryptDialog(); });
        layout->addWidget(button, layout->rowCount(), 0, Qt::AlignLeft);
        dialog.mayTake = [encryption](const QString &path) { return encryption->maySaveTo(path); };
    }

    QStringList chosen;
    int chosenFilter = filterIndex;
    const QVariant prepared = takeTestAnswer(dialog.windowTitle());
    for (bool isSettled = false; !isSettled;) {
        if (prepared.isValid()) {
            chosen = prepared.toStringList();
        } else {
            chosen = runReadable(dialog) == QDialog::Accepted ? dialog.selectedFiles() : QStringList();
            chosenFilter = qMax(0, filters.indexOf(dialog.selectedNameFilter())) + 1;
        }
        chosen.removeAll(QString());
        if (chosen.isEmpty())
            return InputCancelled;
        if (!save)
            break;
        chosenFilter = filterOfTypedName(chosen.first(), filters, chosenFilter - 1) + 1;
        const QString typed = chosen.first(), complete = withExtension(typed, filters.value(chosenFilter - 1), extension);
        // The dialog asked about the name that was typed, not about the one that it becomes.
        isSettled = dialog.mayTake(complete)
            && (complete == typed || !QFileInfo::exists(complete)
                || zMessageBox(nullptr, questionBeforeReplacing(complete, withFile(QFileDialog::tr("%1 already exists.\nDo you want to replace it?"), complete)),
                       dialog.windowTitle(), BoxYesNo | BoxWarning | BoxSecondDefault)
                    == AnswerYes);
        if (!isSettled && prepared.isValid())
            return InputCancelled;
        dialog.askForAnotherName();
        chosen = QStringList { complete };
    }
    const bool opens = readOnly; // what people open shows itself, and goes nowhere
    if (!save && !folder && !opens && !mayTakeIn(chosen))
        return InputCancelled;
    s_lastFolders[filters.value(0)] = QFileInfo(chosen.first()).absolutePath();
    if (answer) {
        auto *map = new KAnswerMap;
        map->addString(folder ? QStringLiteral("PathName") : QStringLiteral("FileNames"), chosen.join(QLatin1Char(';')));
        map->addString(QStringLiteral("FilterIndex"), QString::number(chosenFilter));
        map->addString(QStringLiteral("Options"), QString::number(readOnly && readOnly->isChecked()));
        map->addString(QStringLiteral("OpenSavedFile"), QStringLiteral("0"));
        map->addString(QStringLiteral("NeverCheckFormat"), QStringLiteral("0"));
        *answer = map;
    }
    return InputChosen;
}

static QStringList askForFiles(
    QWidget *parent, const QString &title, QFileDialog::FileMode mode, const QStringList &kinds, const QString &begin = {}, std::vector<FileWish> *wishes = nullptr)
{
    const auto allowed = [](const QStringList &files) { return mayTakeIn(files) ? files : QStringList(); };
    const QVariant prepared = takeTestAnswer(title);
    if (prepared.isValid())
        return allowed(prepared.toStringList());
    FileDialog dialog(parent, title, QFileInfo::exists(begin) ? begin : firstFolder(kinds.value(0)));
    dialog.setFileMode(mode);
    dialog.setNameFilters(kinds);
    std::vector<QCheckBox *> boxes;
    if (wishes) {
        for (const FileWish &wish : *wishes) {
            boxes.push_back(addBox(dialog, wish.text));
            boxes.back()->setChecked(wish.isOn);
        }
    }
    if (runReadable(dialog) != QDialog::Accepted)
        return {};
    for (size_t i = 0; i < boxes.size(); ++i)
        (*wishes)[i].isOn = boxes[i]->isChecked();
    const QStringList chosen = dialog.selectedFiles();
    s_lastFolders[kinds.value(0)] = QFileInfo(chosen.value(0)).absolutePath(); // a typed path may lead elsewhere than the dialog shows
    return allowed(chosen);
}

static QStringList askForPictures(QWidget *parent, const QString &title, QFileDialog::FileMode mode)
{
    QStringList kinds { QFileDialog::tr("All pictures") + QLatin1String(" (") + zpt::picturePatterns() + QLatin1Char(')') };
    for (const zpt::PictureFormat &format : zpt::pictureFormats()) {
        const QString suffixes = QLatin1String(format.suffixes);
        if (format.can(zpt::PictureFormat::Shown) && !suffixes.isEmpty())
            kinds.append(QString::fromLatin1(format.name).toUpper() + QLatin1String(" (*.") + QString(suffixes).replace(QLatin1Char(' '), QLatin1String(" *.")) + QLatin1Char(')'));
    }
    const QStringList files = askForFiles(parent, title, mode, kinds << QFileDialog::tr("All files") + QStringLiteral(" (*)"), drawing::pictureFolder());
    if (!files.isEmpty())
        drawing::setPictureFolder(QFileInfo(files.first()).absolutePath());
    return files;
}

QString askForFile(QWidget *parent, const QString &title, const QStringList &kinds, const QString &folder)
{
    return askForFiles(parent, title, QFileDialog::ExistingFile, kinds, folder).value(0);
}

QString askForFile(QWidget *parent, const QString &title, const QStringList &kinds, std::vector<FileWish> *wishes)
{
    return askForFiles(parent, title, QFileDialog::ExistingFile, kinds, {}, wishes).value(0);
}

QStringList askForFiles(QWidget *parent, const QString &title, const QStringList &kinds)
{
    return askForFiles(parent, title, QFileDialog::ExistingFiles, kinds);
}

QString askForPlace(QWidget *parent, const QString &title, const QString &proposed, const QString &kind)
{
    const QVariant prepared = takeTestAnswer(title);
    if (prepared.isValid()) // a number answers some other question
        return prepared.userType() == QMetaType::QString ? prepared.toString() : QString();
    const QFileInfo place(proposed);
    FileDialog dialog(parent, title, place.isDir() ? proposed : place.isRelative() ? usualFolder(kind) : place.path(), kind);
    dialog.setAcceptMode(QFileDialog::AcceptSave);
    dialog.setDefaultSuffix(withExtension({}, kind, {}));
    if (!place.isDir())
        dialog.selectFile(place.fileName());
    return runReadable(dialog) == QDialog::Accepted ? dialog.selectedFiles().value(0) : QString();
}

QString promptPictureFileName(QWidget *parent)
{
    return askForPictures(parent, QFileDialog::tr("Select Picture"), QFileDialog::ExistingFile).value(0);
}

void tellNoPicture(const QString &path)
{
    zMessageBox(nullptr, withFile(QFileDialog::tr("“%1” is no picture that can be shown."), path) + zpt::missingReader(path), {}, BoxWarning);
}

QStringList askForPictures(QWidget *parent, const QString &title)
{
    return askForPictures(parent, title, QFileDialog::ExistingFiles);
}
