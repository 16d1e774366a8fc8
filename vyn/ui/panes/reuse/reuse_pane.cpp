/*
 * Lets people take slides from another presentation: the pane opens a file, shows its slides as
 * small pictures and inserts what is clicked behind the selection. Each document window has its
 * own source with file, typed text and whether the pane was shown, and the pane changes to it
 * along with the window. Files that were read are shared through weak references, so the cache
 * keeps none of them alive. Gallery entries hold bare pointers to slides of the source, so the
 * list has to be emptied before its presentation is released.
 */
#include "vyn/ui/panes/reuse/reuse_pane.h"

#include "core/app/application/application.h"
#include "core/app/command/command_factory.h"
#include "core/app/dialog/file_dialog.h"
#include "core/app/dialog/message_box.h"
#include "core/app/gallery/gallery_view.h"
#include "core/app/style/draw_help.h"
#include "core/app/taskpane/task_pane.h"
#include "core/app/window/main_window.h"
#include "core/app/window/sub_window.h"
#include "core/layer/format_guard.h"
#include "core/paint/painter_ext.h"
#include "core/runtime/name_list.h"
#include "core/runtime/settings.h"
#include "core/runtime/texts.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/application/designs/apply_design.h"
#include "vyn/application/designs/insert_slides.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/media/web_pictures.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/commands/slides/slides.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/master.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/model/slides/slide_resize.h"
#include "vyn/ui/galleries/design/slide_pictures.h"

#include <QApplication>
#include <QCheckBox>
#include <QComboBox>
#include <QDateTime>
#include <QFileInfo>
#include <QLabel>
#include <QLineEdit>
#include <QKeyEvent>
#include <QPainter>
#include <QPushButton>
#include <QVBoxLayout>

namespace {

const QString kRecentKey = QStringLiteral("ReuseSlideRecentFiles/LocalFiles");
constexpr int MostRecent = 25;

class KVynReuseSlidesListItem : public KGalleryModelAbstractItem {
public:
    KVynReuseSlidesListItem(KVynReuseSlidesListModel *model, ISlide *slide, int number)
        : KGalleryModelAbstractItem(model)
        , slide(slide)
        , number(number)
    {
        const QString title = getSlideTitleText(slide);
        // Slide 3 reads "3. Agenda" if its title is "Agenda", and "Slide 3" if it has none.
        setText(title.isEmpty() ? KxVynReuseSlidesPane::tr("Slide %1").arg(number) : QStringLiteral("%1. %2").arg(number).arg(title));
        setDetail(text());
    }
    QSize sizeHint(ViewType) const override { return { px(136), px(102) }; }
    QSize pictureSize() const
    {
        const QSizeF page = slideSize(slide->getPresentation());
        // Fits the page into 124 by 70 units without distorting it: a 4:3 page becomes 93 by 70, a
        // 16:9 page 124 by 70.
        return page.scaled(px(124), px(70), Qt::KeepAspectRatio).toSize();
    }
    void drawContent(QPainter *painter, const QRect &rect, ViewType) override
    {
        QRect place(QPoint(rect.left(), rect.top() + px(6)), pictureSize());
        place.moveLeft(rect.left() + (rect.width() - place.width()) / 2);
        zpt::PainterExt picture(painter);
        // The number is the key under which paintNext() stores the picture, so it must be unique
        // within the model.
        static_cast<KVynReuseSlidesListModel *>(model())->pictures().DrawPicture(&picture, {}, number, place, true);
        KDrawHelper::drawBorder(painter, place, KAppSkin::instance()->colors().line);
        // The picture ends at 76 units at the latest (6 + 70), so the title from 79 to 97 stays
        // clear of it and within the height of 102.
        const QRect line(rect.left() + px(4), rect.top() + px(79), rect.width() - px(8), px(18));
        KDrawHelpFunc::drawColorText(painter, line, Qt::AlignCenter, painter->fontMetrics().elidedText(text(), Qt::ElideRight, line.width()),
            KAppSkin::instance()->colors().text);
    }

    // Not owned. It is valid as long as the presentation it came from is held by a window's
    // source.
    ISlide *const slide;
    const int number;
};

/// The presentations that windows take slides from. Each file is read once, until it changes on the disk.
struct KVynReuseSlidesDocMgr {
    static HRESULT Load(const QString &path, std::shared_ptr<OpenFreePresentationFileHelper> *out);
};

// Hands out a presentation that is still in use if path, receiver and time of change all agree,
// and reads the file otherwise. On failure out stays untouched.
HRESULT KVynReuseSlidesDocMgr::Load(const QString &path, std::shared_ptr<OpenFreePresentationFileHelper> *out)
{
    struct Source {
        QString path, receiver; ///< which learns what links in it mean
        QDateTime changed;
        // Weak, so that a presentation goes with the last source that holds it.
        std::weak_ptr<OpenFreePresentationFileHelper> presentation;
    };
    static std::vector<Source> sources;
    KVPresentation *const receiver = KVApplication::getInstance()->activePresentation();
    const QString identity = receiver ? receiver->coreDocument()->identity() : QString();
    // Taken before reading: if the file is saved during the read, its time no longer agrees and
    // the next call reads it again.
    const QDateTime changed = QFileInfo(path).lastModified();
    for (const Source &source : sources) {
        // The lock keeps the presentation alive between the test and handing it out.
        const auto known = source.presentation.lock();
        if (known && source.path == path && source.receiver == identity && source.changed == changed)
            return *out = known, S_OK;
    }
    auto read = std::make_shared<OpenFreePresentationFileHelper>();
    const HRESULT hr = read->readChosen(path, receiver);
    if (FAILED(hr))
        return hr;
    // Drops entries whose presentation is gone. An older state of the same file stays listed while
    // another window still shows it.
    sources.erase(std::remove_if(sources.begin(), sources.end(), [](const Source &source) { return source.presentation.expired(); }), sources.end());
    sources.push_back({ path, identity, changed, read });
    return *out = read, S_OK;
}

// Gives null when there is no such entry or it is of another kind.
ISlide *slideAt(const KGalleryAbstractModel &model, int index)
{
    const auto *item = dynamic_cast<KVynReuseSlidesListItem *>(model.element(index));
    return item ? item->slide : nullptr;
}

}

// ---- The slides

KVynReuseSlidesListModel::KVynReuseSlidesListModel(QObject *parent)
    : KGalleryAbstractModel(KxApplication::coreApplication(), parent)
{
    // Fires once for each start; paintNext() starts it again as long as pictures are missing.
    m_painting.setSingleShot(true);
    connect(&m_painting, &QTimer::timeout, this, &KVynReuseSlidesListModel::paintNext);
}

// Replaces all entries by the slides of source; null just empties the list.
void KVynReuseSlidesListModel::show(OpenFreePresentationFileHelper *source)
{
    m_painting.stop();
    clear();
    // Pictures are stored by slide number alone, so those of the former source would otherwise
    // pass for the new slides.
    m_pictures = {};
    // The loop ends at the first null slide. Numbers start at 1, while the index starts at 0.
    for (int i = 0; ISlide *slide = source ? source->document()->slides()->item(i) : nullptr; ++i)
        addElement(new KVynReuseSlidesListItem(this, slide, i + 1));
    setDirty(false);
    changed();
    m_painting.start(0);
}

// Paints the first missing picture and then returns to the event loop, so the pane answers while a
// long presentation fills up. When none is missing the timer isn't started again and the chain
// ends.
void KVynReuseSlidesListModel::paintNext()
{
    for (int i = 0; i < count(); ++i) {
        auto *item = static_cast<KVynReuseSlidesListItem *>(element(i));
        if (m_pictures.hasDesign({}, item->number))
            continue;
        // Painted in device pixels: 124 by 70 becomes 248 by 140 on a screen with a ratio of 2.
        m_pictures.AddDesign(item->slide, {}, item->number, item->pictureSize() * qApp->devicePixelRatio());
        item->statusChanged();
        return m_painting.start(0);
    }
}

// ---- The pane

KxVynReuseSlidesPane::KxVynReuseSlidesPane(QWidget *parent)
    : QWidget(parent)
    , m_slides(this)
    , m_files(new QComboBox(this))
    , m_count(new QLabel(this))
    , m_nothing(new QLabel(tr("No slides to show"), this))
    , m_list(new KScrollGalleryView(&m_slides, {}, this))
    , m_withDesign(new QCheckBox(tr("Paste with &format"), this))
{
    auto *text = new QLabel(tr("Click slides of this presentation to insert them"), this);
    text->setWordWrap(true);
    auto *browse = new QPushButton(tr("Select &Files"), this);
    m_files->setEditable(true);
    // Typed paths don't become entries by themselves; open() puts a file into the recent list once
    // it has been read.
    m_files->setInsertPolicy(QComboBox::NoInsert);
    m_files->setAccessibleName(tr("Presentation"));
    m_list->setAccessibleName(tr("Slides"));
    m_files->setSizeAdjustPolicy(QComboBox::AdjustToMinimumContentsLengthWithIcon);
    m_files->installEventFilter(this);
    // The combo box and its line edit get events of their own, so both are watched.
    m_files->lineEdit()->installEventFilter(this);
    m_nothing->setAlignment(Qt::AlignCenter);
    m_list->setGalleryViewWidth(px(300));
    auto *column = new QVBoxLayout(this);
    column->setContentsMargins(px(12), px(8), px(12), px(12));
    column->addWidget(text);
    column->addWidget(m_files);
    column->addWidget(browse, 0, Qt::AlignLeft);
    column->addWidget(m_count);
    column->addWidget(m_list, 1);
    column->addWidget(m_nothing, 1);
    column->addWidget(m_withDesign);
    connect(browse, &QPushButton::clicked, this, &KxVynReuseSlidesPane::browse);
    // The visible text is a name with its path in brackets; the bare path lies in the item's data.
    connect(m_files, QOverload<int>::of(&QComboBox::activated), this, [this](int index) { open(m_files->itemData(index).toString()); });
    // Kept for each window, so unfinished typing is there again after a change of windows.
    connect(m_files->lineEdit(), &QLineEdit::textEdited, this, [this](const QString &typed) { m_sources[m_window].typed = typed; });
    connect(m_files->lineEdit(), &QLineEdit::returnPressed, this, [this] {
        // Text equal to an entry is a label, not a path. Other text is opened as a path, without
        // the spaces around it.
        if (m_files->findText(m_files->currentText()) < 0)
            open(m_files->currentText().trimmed());
    });
    connect(&m_slides, &KGalleryAbstractModel::indexClicked, this, [this](int index) {
        // The second click of a double one isn't another wish.
        const bool isSecond = index == m_clicked && m_sinceClick.isValid() && !m_sinceClick.hasExpired(QApplication::doubleClickInterval());
        m_clicked = index;
        // Restarts with every click, so a third quick click on the same slide is dropped too. A
        // click on another slide counts however soon it comes.
        m_sinceClick.start();
        if (!isSecond)
            insert({ slideAt(m_slides, index) });
    });
    showSource();
}

bool KxVynReuseSlidesPane::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == m_files && event->type() == QEvent::Wheel)
        return true; // or a turn would open another file
    // People change the path, but read the name.
    const int current = m_files->currentIndex();
    // A click into the field swaps the label for the bare path, unless the text was edited.
    if (event->type() == QEvent::FocusIn && static_cast<QFocusEvent *>(event)->reason() == Qt::MouseFocusReason) {
        if (m_files->currentText() == m_files->itemText(current))
            m_files->setEditText(m_files->itemData(current).toString());
        // Waits until the mouse press is handled, since the press sets the cursor and would undo
        // the selection.
        QTimer::singleShot(0, m_files->lineEdit(), &QLineEdit::selectAll);
    }
    if (event->type() == QEvent::FocusOut) {
        // Leaving the field with the path unchanged brings the label back; edited text stays.
        if (m_files->currentText() == m_files->itemData(current).toString())
            m_files->setEditText(m_files->itemText(current));
        m_files->lineEdit()->setCursorPosition(0); // the name stands there
    }
    if (event->type() == QEvent::KeyPress) {
        const int key = static_cast<QKeyEvent *>(event)->key();
        // In the combo box these keys would choose another file. Here they move to the slides, and
        // the same event is passed on so that the first press already counts there.
        if (key == Qt::Key_Up || key == Qt::Key_Down) {
            m_list->galleryView()->setFocus();
            return QCoreApplication::sendEvent(m_list->galleryView(), event);
        }
    }
    return QWidget::eventFilter(watched, event);
}

// Changes to the source of window and returns whether the pane was shown there. wasShown describes
// the window being left and is noted with its source. For the same window it is simply handed
// back.
bool KxVynReuseSlidesPane::follow(QObject *window, bool wasShown)
{
    if (window == m_window)
        return window && wasShown;
    // Asks with count() first, because the index operator would add an entry.
    if (m_sources.count(m_window))
        m_sources[m_window].isShown = wasShown;
    // Connects once for each window: showSource() below adds the entry, so the next visit finds
    // it.
    if (window && !m_sources.count(window))
        connect(window, &QObject::destroyed, this, [this](QObject *gone) {
            // The pane must leave this source before it is erased, as the entries in the list
            // point to slides of its presentation.
            if (gone == m_window)
                follow(nullptr, false);
            m_sources.erase(gone);
        });
    m_window = window;
    showSource();
    return m_sources[window].isShown;
}

void KxVynReuseSlidesPane::fillRecent()
{
    m_files->clear();
    for (const QString &path : KxSettings().value(kRecentKey).toStringList()) {
        const QFileInfo file(path);
        // Files that can't be found are left out of the box but stay in the setting, so they come
        // back with their drive.
        if (file.isFile())
            m_files->addItem(QStringLiteral("%1 (%2)").arg(file.fileName(), path), path);
    }
}

void KxVynReuseSlidesPane::browse()
{
    const QString path = askForFile(this, tr("Select File"),
        { tr("Presentations (*.pptx *.pptm *.ppsx *.ppsm *.potx *.potm *.ppt *.pps *.pot *.vyd *.vyt *.odp)"), tr("All Files (*)") },
        KVApplication::getInstance()->settings()->text(Setting::ReuseSlidesLastOpenFilePath));
    if (path.isEmpty())
        return;
    KVApplication::getInstance()->settings()->setText(Setting::ReuseSlidesLastOpenFilePath, QFileInfo(path).absolutePath());
    open(path);
}

void KxVynReuseSlidesPane::open(const QString &path)
{
    if (!QFileInfo(path).isFile()) {
        KxApplication::messageBox(withNames(tr("Fail to open! The specified file does not exist!\n(%1)"), { path }), {}, BoxWarning);
        return;
    }
    // Read before loading, so that a save during the load is noticed later by isCurrent().
    const QDateTime saved = QFileInfo(path).lastModified();
    std::shared_ptr<OpenFreePresentationFileHelper> presentation;
    if (const HRESULT hr = KVynReuseSlidesDocMgr::Load(path, &presentation); FAILED(hr)) {
        if (hr == IoStoppedByUser) {
            // The slides that are shown keep their name.
            m_sources[m_window].typed.clear();
            showSource();
        } else {
            KxApplication::messageBox(hr == E_ACCESSDENIED ? withFile(tr("“%1” may be read, but not copied."), path) : tr("Fail to open the file!"), {}, BoxWarning);
        }
        return;
    }
    m_slides.show(nullptr); // its entries stand for slides that go now
    Source &source = m_sources[m_window];
    source.presentation = std::move(presentation);
    source.path = path;
    source.saved = saved;
    source.typed.clear();

    KxSettings settings;
    QStringList paths = settings.value(kRecentKey).toStringList();
    // Removing the path first moves a known file to the top instead of listing it twice. With 26
    // paths the last one falls off.
    paths.removeAll(path);
    paths.prepend(path);
    settings.setValue(kRecentKey, QStringList(paths.mid(0, MostRecent)));
    // Has to follow the writing of the setting: fillRecent() reads it back, and the new path is
    // then looked up among the entries.
    showSource();
    m_list->galleryView()->setFocus();
}

// Brings the whole pane in line with the source of the current window. It makes the gallery
// entries anew, so pointers to earlier ones are void afterwards.
void KxVynReuseSlidesPane::showSource()
{
    const Source &source = m_sources[m_window];
    m_slides.show(source.presentation.get());
    m_count->setVisible(bool(source.presentation));
    m_count->setText(tr("Total number of slides: %1").arg(m_slides.count()));
    m_withDesign->setVisible(bool(source.presentation));
    m_withDesign->setEnabled(m_slides.count());
    // Tells a presentation without slides from no presentation at all. The message appears for the
    // first; for the second the list stays visible and empty.
    const bool isEmpty = source.presentation && !m_slides.count();
    m_nothing->setVisible(isEmpty);
    m_list->setVisible(!isEmpty);
    fillRecent();
    // Comes after fillRecent(), which replaces the entries. A file that is gone isn't found and
    // gives -1, so no entry is chosen.
    m_files->setCurrentIndex(source.path.isEmpty() ? -1 : m_files->findData(source.path));
    // Text typed but not yet opened goes before the name of the source.
    if (!source.typed.isEmpty())
        m_files->setEditText(source.typed);
    else if (!m_files->hasFocus())
        m_files->lineEdit()->setCursorPosition(0); // the name stands there

    // show() has just made new entries without menus, so each gets one here.
    for (int i = 0; i < m_slides.count(); ++i) {
        auto *menu = new KListCommand(KxApplication::findRelativeMainWindowX(this), m_slides.element(i));
        const auto add = [&](const QString &name, std::function<void()> run) {
            auto *entry = new KTriggerCommand(menu->host(), menu);
            entry->setText(name);
            connect(entry, &KCommand::triggered, this, run);
            menu->addSubCommand(entry);
        };
        ISlide *slide = slideAt(m_slides, i);
        const auto applyTheme = [this, slide](const DesignUse &use) {
            // isCurrent() stands last because it may announce the newer file and load it; that
            // shouldn't happen when nothing may be changed anyway.
            if (!selection::mayChange() || !isCurrent())
                return;
            changeInStep(KxApplication::coreApplication(), tr("Modify Theme"), [&] {
                const std::vector<ISlide *> selected = selection::slides();
                applyDesign(dynamic_cast<KPresentation *>(selection::presentation()), masterOf(slide), use, { selected.begin(), selected.end() });
            });
        };
        add(tr("&Insert slide"), [=] { insert({ slide }); });
        // The slides are gathered when the entry is chosen, not while the menu is built.
        add(tr("Insert &all slides"), [=] { insert(allSlides()); });
        add(tr("Apply &theme to all slides"), [=] { applyTheme(kDesignForAllAlone); });
        add(tr("Apply theme to &selected slides"), [=] { applyTheme(kDesignForSelection); });
        m_slides.element(i)->setContextMenuCommand(menu);
    }
}

std::vector<ISlide *> KxVynReuseSlidesPane::allSlides() const
{
    std::vector<ISlide *> all;
    for (int i = 0; i < m_slides.count(); ++i)
        all.push_back(slideAt(m_slides, i));
    return all;
}

// Tells whether the file still has the time it had when it was opened. A file that is gone counts
// as current, since its slides are already read. If it was saved anew, the result is false and the
// newer file is opened after the present event is done, because open() removes the very entries
// the click came from.
bool KxVynReuseSlidesPane::isCurrent()
{
    const Source &source = m_sources[m_window];
    const QFileInfo file(source.path);
    if (!file.isFile() || file.lastModified() == source.saved)
        return true;
    // What was clicked goes with the older slides.
    QTimer::singleShot(0, this, [this, file] {
        KxApplication::messageBox(withNames(tr("“%1” was saved anew meanwhile. Please choose from its newer slides."), { file.fileName() }), {}, BoxInformation);
        open(file.filePath());
    });
    return false;
}

void KxVynReuseSlidesPane::insert(const std::vector<ISlide *> &slides)
{
    if (!showsSlides() || !selection::mayChange() || !isCurrent())
        return;
    // The name goes by the number of slides: inserting all of a presentation with one slide is
    // called "Insert Slide".
    insertBehindSelection(slides.size() > 1 ? "Insert All Slides" : "Insert Slide", [&](IPresentation *presentation, int position) {
        return insertSlides(slides, dynamic_cast<KPresentation *>(presentation), position, m_withDesign->isChecked());
    });
    if (KVPresentation *receiver = KVApplication::getInstance()->activePresentation())
        KImgDownLoadMgr::noteWaitingPictures(receiver);
}

// ---- Its command

namespace {

// Keeps the pane open or closed for each document window by itself, although the main window has
// just one such pane.
class KxVynReuseSlidesCommand : public KxTaskPaneCommand {
public:
    using KxTaskPaneCommand::KxTaskPaneCommand;
    bool hasOwnDock() const override { return true; }
    QWidget *createExtendedWidget(QWidget *parent) override
    {
        m_pane = new KxVynReuseSlidesPane(parent);
        m_pane->follow(mainWindow()->currentDocumentWindow(), true);
        // With the pane as context the connection ends when the pane is deleted, so followWindow()
        // isn't called through it without a pane.
        connect(mainWindow()->getMdiArea(), &KMdiArea::curSubWindowChange, m_pane, [this] { followWindow(); });
        return m_pane;
    }

private:
    void followWindow()
    {
        KxTaskPaneContainer *panes = mainWindow() ? mainWindow()->taskpaneContainer() : nullptr;
        if (!panes)
            return; // the main window closes
        // isShown is read first because follow() stores it for the window being left; the result
        // is the state of the window that comes.
        const bool isShown = panes->isActivated(this), wasShown = m_pane->follow(mainWindow()->currentDocumentWindow(), isShown);
        // With the pane open in window A and closed in B, going to B gives isShown true and
        // wasShown false, so it closes. Going back gives the reverse, and it opens. Equal values
        // change nothing.
        if (wasShown && !isShown)
            panes->activateItem(this);
        else if (isShown && !wasShown)
            panes->deactivateItem(taskpaneType());
    }
    QPointer<KxVynReuseSlidesPane> m_pane;
};
const KCommandRegistration<KxVynReuseSlidesCommand, KxMainWindow> reuse(u"KxVynReuseSlidesCommand");

}
