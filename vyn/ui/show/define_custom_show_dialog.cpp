/*
 * Edits the name and the slides of one custom show, new or existing. The left list holds the
 * slides of the presentation, the right one the show, made of clones of the left items, so a slide
 * can occur there more than once. Each edit changes just the right list and then calls refresh,
 * which renumbers it and sets the buttons. Nothing reaches the document before accept, which
 * checks the name and then writes the name and the slide ids from the items.
 */
#include "vyn/ui/show/define_custom_show_dialog.h"

#include "core/app/application/application.h"
#include "core/app/dialog/message_box.h"
#include "core/app/style/style.h"
#include "core/base/variant.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/slides/slide.h"
#include "vyn/model/slides/slide_id.h"
#include "vyn/model/slides/slide_lookup.h"
#include "vyn/ui/dialogs/title_list.h"

#include <QDialogButtonBox>
#include <QGridLayout>
#include <QItemSelectionModel>
#include <QKeyEvent>
#include <QLabel>
#include <QLineEdit>
#include <QListWidget>
#include <QMouseEvent>
#include <QPushButton>
#include <QSignalBlocker>

#include <algorithm>

using zbase::tv_stdptr;

namespace {

constexpr int LongestName = 31;
enum Role { IdRole = Qt::UserRole, TitleRole, HiddenRole };

// The label falls back from the title text to the slide's name and then to its number, so an item
// has some text to show even for a slide without a title.
QListWidgetItem *itemOf(ISlide *slide, int number)
{
    const WCHAR *name = nullptr;
    QString title = getSlideTitleText(slide);
    if (title.isEmpty() && SUCCEEDED(slide->getName(&name)))
        title = toQString(name);
    if (title.isEmpty())
        title = KxDefineCustomShowsDlg::tr("Slide %1").arg(number);
    int id = 0;
    slide->getSlideId(&id);
    auto *item = new QListWidgetItem;
    // The masked id is what listShow compares with the ids of a show and what accept writes back,
    // so both sides must use the same form.
    item->setData(IdRole, id & int(SlideNumberMask)); // as shows tell it
    item->setData(TitleRole, title);
    item->setData(HiddenRole, slide->isHidden());
    return item;
}

void showNumber(QListWidgetItem *item, int number)
{
    // Slide 3 reads "(3) Title" when hidden and "3. Title" otherwise. The title is added after
    // arg, so a "%1" in it is left alone.
    const QString pattern = item->data(HiddenRole).toBool() ? QStringLiteral("(%1) ") : QStringLiteral("%1. ");
    item->setText(pattern.arg(number) + item->data(TitleRole).toString());
}

/// Where there is one slide only, an arrow chooses it, and no other key does anything.
class HexListWiget final : public TitleList {
public:
    using TitleList::TitleList;

protected:
    void keyPressEvent(QKeyEvent *event) override
    {
        const int key = event->key();
        // QWidget ignores the key, so it travels on to the dialog and closes it; the list would
        // otherwise handle it first.
        if (key == Qt::Key_Escape)
            return QWidget::keyPressEvent(event);
        if (count() != 1)
            return TitleList::keyPressEvent(event);
        if (key == Qt::Key_Up || key == Qt::Key_Down || key == Qt::Key_Left || key == Qt::Key_Right)
            setCurrentRow(0);
        // Accepted even if unused, so that Enter, for one, doesn't reach the dialog and press its
        // default button.
        event->accept();
    }
    void mousePressEvent(QMouseEvent *event) override
    {
        // Shift reaches from the current slide, if there is one.
        if (currentRow() < 0)
            event->setModifiers(event->modifiers() & ~Qt::ShiftModifier);
        TitleList::mousePressEvent(event);
    }
};

std::vector<int> selectedRows(const QListWidget *list)
{
    std::vector<int> rows;
    for (const QModelIndex &index : list->selectionModel()->selectedRows())
        rows.push_back(index.row());
    // The selection model gives rows in the order of selection. Callers rely on ascending order:
    // they take the first as the topmost, and removal walks from the end.
    std::sort(rows.begin(), rows.end());
    return rows;
}

}

KxDefineCustomShowsDlg::KxDefineCustomShowsDlg(
    QWidget *parent, KVPresentation *presentation, vynoldapi::NamedSlideShow *show, const QString &name)
    : KxShellDialog(parent)
    , m_presentation(presentation)
    , m_show(show)
    , m_name(new QLineEdit(name, this))
    , m_slides(new HexListWiget(this))
    , m_chosen(new HexListWiget(this))
    , m_add(new QPushButton(tr("&Add >>"), this))
    , m_remove(new QPushButton(tr("&Remove"), this))
    , m_up(new QPushButton(KApplication::loadIcon(QStringLiteral("arrawScrollUp")), {}, this))
    , m_down(new QPushButton(KApplication::loadIcon(QStringLiteral("arrawScrollDown")), {}, this))
{
    setWindowTitle(tr("Define Custom Show"));
    setWndClassName(this, "KxDefineCustomShowsDlg");
    tv_stdptr<vynoldapi::SlideShowSettings> settings;
    // If this fails, the collection stays empty and accept does nothing.
    if (SUCCEEDED(forScripts(presentation)->get_SlideShowSettings(settings.put())))
        settings->get_NamedSlideShows(m_shows.put());
    m_name->setMaxLength(LongestName);
    m_name->selectAll();
    m_up->setToolTip(tr("Earlier"));
    m_down->setToolTip(tr("Later"));

    const auto label = [this](const QString &text, QWidget *buddy) {
        auto *made = new QLabel(text, this);
        made->setBuddy(buddy);
        return made;
    };
    const auto column = [](QPushButton *first, QPushButton *second) {
        auto *made = new QVBoxLayout;
        made->addStretch();
        made->addWidget(first);
        made->addWidget(second);
        made->addStretch();
        return made;
    };
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    m_ok = buttons->button(QDialogButtonBox::Ok);
    auto *grid = new QGridLayout(this);
    auto *nameRow = new QHBoxLayout;
    nameRow->addWidget(label(tr("Slide show &name:"), m_name));
    nameRow->addWidget(m_name, 1);
    grid->addLayout(nameRow, 0, 0, 1, 4);
    grid->addWidget(label(tr("Slides in &presentation:"), m_slides), 1, 0);
    grid->addWidget(label(tr("S&lides in custom show:"), m_chosen), 1, 2);
    grid->addWidget(m_slides, 2, 0);
    grid->addLayout(column(m_add, m_remove), 2, 1);
    grid->addWidget(m_chosen, 2, 2);
    grid->addLayout(column(m_up, m_down), 2, 3);
    grid->addWidget(buttons, 3, 0, 1, 4);
    resize(KQIVStyle::dpiScaledSize(QSize(620, 380)));

    for (QListWidget *list : { m_slides, m_chosen }) {
        list->setSelectionMode(QAbstractItemView::ExtendedSelection);
        list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
        // One of the two lists is what the buttons work on.
        QListWidget *other = list == m_slides ? m_chosen : m_slides;
        connect(list, &QListWidget::itemSelectionChanged, this, [this, list, other] {
            if (!list->selectedItems().isEmpty()) {
                // Clearing the other list would emit its own signal and run refresh an extra time
                // in the middle of this one.
                const QSignalBlocker quiet(other);
                other->clearSelection();
            }
            refresh();
        });
    }
    // The slides come first, because listShow clones its items from that list; refresh then
    // numbers the clones and sets the buttons before the user sees them.
    listSlides();
    listShow();
    refresh();
    connect(m_add, &QPushButton::clicked, this, &KxDefineCustomShowsDlg::addSlides);
    // Double clicks work on the whole selection, as the buttons do.
    connect(m_slides, &QListWidget::itemDoubleClicked, this, &KxDefineCustomShowsDlg::addSlides);
    connect(m_remove, &QPushButton::clicked, this, &KxDefineCustomShowsDlg::removeSlides);
    connect(m_chosen, &QListWidget::itemDoubleClicked, this, &KxDefineCustomShowsDlg::removeSlides);
    connect(m_up, &QPushButton::clicked, this, [this] { moveSlide(-1); });
    connect(m_down, &QPushButton::clicked, this, [this] { moveSlide(1); });
    connect(buttons, &QDialogButtonBox::accepted, this, &KxDefineCustomShowsDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

void KxDefineCustomShowsDlg::listSlides()
{
    KPresentation *document = m_presentation->coreDocument();
    int count = 0, first = 1;
    document->slides()->getCount(&count);
    document->pageSetup()->getFirstSlideNumber(&first);
    for (int i = 0; i < count; ++i) {
        // The numbers follow the page setup: if the first slide has number 5, the item at index 2
        // is shown as 7.
        QListWidgetItem *item = itemOf(document->slides()->item(i), first + i);
        showNumber(item, first + i);
        m_slides->addItem(item);
    }
}

void KxDefineCustomShowsDlg::listShow()
{
    int32_t count = 0;
    // A new show has no object yet, so the count stays 0 and the right list starts empty.
    if (m_show)
        m_show->get_Count(&count);
    for (int32_t i = 1; i <= count; ++i) {
        int32_t id = 0;
        m_show->get_SlideID(i, &id);
        // Slides that were deleted since are left out.
        for (int row = 0; row < m_slides->count(); ++row) {
            // The outer loop goes over positions of the show, so a slide that occurs twice is
            // added twice, in its place.
            if (m_slides->item(row)->data(IdRole).toInt() == id)
                m_chosen->addItem(m_slides->item(row)->clone());
        }
    }
}

void KxDefineCustomShowsDlg::refresh()
{
    // Clones arrive with the number they had in the presentation. Here they get their position in
    // the show: slide 7 in first place reads "1.".
    for (int i = 0; i < m_chosen->count(); ++i)
        showNumber(m_chosen->item(i), i + 1);
    const std::vector<int> rows = selectedRows(m_chosen);
    m_add->setEnabled(!m_slides->selectedItems().isEmpty());
    m_remove->setEnabled(!rows.empty());
    // The first selected row decides: if it is already at the top, nothing can go up.
    m_up->setEnabled(!rows.empty() && rows.front() > 0);
    // A block at the end has no place to go.
    m_down->setEnabled(!rows.empty() && rows.front() + int(rows.size()) < m_chosen->count());
    m_ok->setEnabled(m_chosen->count() > 0);
}

void KxDefineCustomShowsDlg::addSlides()
{
    // An item can belong to one list widget only, so a clone is added and the slide stays
    // available on the left. Ascending rows keep the order of the presentation.
    for (const int row : selectedRows(m_slides))
        m_chosen->addItem(m_slides->item(row)->clone());
    m_chosen->scrollToBottom();
    refresh();
}

void KxDefineCustomShowsDlg::removeSlides()
{
    // Taken before anything is removed, as each removal changes the selection.
    const std::vector<int> rows = selectedRows(m_chosen);
    if (rows.empty())
        return;
    // From the end, so that a removal doesn't shift the rows still to go. takeItem hands over
    // ownership, hence the delete.
    for (auto row = rows.rbegin(); row != rows.rend(); ++row)
        delete m_chosen->takeItem(*row);
    // The row above the removed ones becomes current: after rows 2 and 3 it is 1, and after row 0
    // it is 0, which exists because the list isn't empty.
    if (m_chosen->count())
        m_chosen->setCurrentRow(std::max(0, rows.front() - 1), QItemSelectionModel::ClearAndSelect);
    refresh();
}

void KxDefineCustomShowsDlg::moveSlide(int step)
{
    const std::vector<int> rows = selectedRows(m_chosen);
    // An empty selection gives -1, which the next test turns away together with a step beyond
    // either end.
    const int target = rows.empty() ? -1 : rows.front() + step;
    if (target < 0 || target >= m_chosen->count())
        return;
    // The item is taken out before it is inserted, so the target counts in the shortened list:
    // moving B of A, B, C down inserts at 2 and gives A, C, B.
    m_chosen->insertItem(target, m_chosen->takeItem(rows.front()));
    m_chosen->setCurrentRow(target, QItemSelectionModel::ClearAndSelect);
    refresh();
}

// Shows the message itself and puts the focus back on the name, so a caller just has to stop on
// false. It needs the collection to be there.
bool KxDefineCustomShowsDlg::isNameGood()
{
    const QString name = m_name->text();
    zbase::tv_bstr own;
    int32_t count = 0;
    if (m_show)
        m_show->get_Name(own.put());
    m_shows->get_Count(&count);
    bool isTaken = false;
    // An edited show that keeps its name ends the loop at once; otherwise it would find itself in
    // the collection and count as taken.
    for (int32_t i = 1; i <= count && !(m_show && name == own.toQString()); ++i) {
        tv_stdptr<vynoldapi::NamedSlideShow> other;
        zbase::tv_bstr taken;
        // Names are compared exactly, so a difference in case or in outer spaces makes another
        // name. Shows whose name can't be read are passed over.
        isTaken = isTaken
            || (SUCCEEDED(m_shows->Item(KVariant(i), other.put())) && SUCCEEDED(other->get_Name(taken.put()))
                && name == taken.toQString());
    }
    // Trimming serves the test only: a name of blanks is refused, while blanks around other text
    // are stored.
    if (!name.trimmed().isEmpty() && !isTaken)
        return true;
    zMessageBox(this,
        isTaken ? tr("You cannot have two custom shows with the same name. Please enter a new name.")
                : tr("You must name your custom show."),
        windowTitle(), BoxWarning);
    m_name->setFocus();
    return false;
}

void KxDefineCustomShowsDlg::accept()
{
    // The collection is tested before isNameGood uses it, and the name comes last because that
    // check may open a message box.
    if (!m_shows || !m_chosen->count() || !isNameGood())
        return;
    KTransToolGuard step(&m_presentation->undo(), tr("Custom Shows"));
    const zbase::tv_bstr name(m_name->text());
    if (m_show) {
        m_show->put_Name(name.get());
        // An existing show is emptied and filled again from the list, so order, repeats and
        // removals need no comparison with the old state.
        m_show->EraseAllSlideID();
    } else {
        // The new show lands in the same pointer, so the loop below fills both kinds.
        m_shows->Add(name.get(), KVariant(), m_show.put());
    }
    // Positions count from 1 and rows from 0. The test of the pointer skips the loop if Add gave
    // no show.
    for (int i = 0; m_show && i < m_chosen->count(); ++i)
        m_show->AddSlideID(i + 1, m_chosen->item(i)->data(IdRole).toInt());
    step.done = 1;
    KxShellDialog::accept();
}
