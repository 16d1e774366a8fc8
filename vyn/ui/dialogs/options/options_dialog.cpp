/*
 * Builds the options dialog from a table of pages, with a list of names on the left that steers a
 * tab widget whose own tab bar is hidden. The first dialogUpdate() makes the pages, each in a
 * scroll area, and every call then has them load their values. Row and tab at the same index must
 * belong together, because the two widgets pass their index to each other. accept() first collects
 * faults from all pages and applies them only if there are none. Pages are addressed by a fixed
 * number kept as a property, since the tab index shifts when a page is left out.
 */
#include "vyn/ui/dialogs/options/options_dialog.h"

#include "core/app/dialog/dialog_values.h"
#include "core/app/style/style.h"
#include "core/layer/command_ids.h"
#include "core/runtime/product.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/windows/command_route.h"
#include "vyn/application/windows/document/document_window.h"
#include "vyn/commands/view/view_types.h"
#include "vyn/ui/dialogs/options/options_page.h"

#include <QDialogButtonBox>
#include <QKeyEvent>
#include <QPushButton>
#include <QScreen>
#include <QScrollArea>
#include <QTabBar>
#include <QVBoxLayout>

namespace {

/// By the numbers that other parts of the program open them with.
constexpr struct {
    // Not the index of the tab: 12 isn't used, so Services is number 13 but at most the tab with
    // index 12. Numbers are also what is remembered as the last page, so a page has to keep its
    // own.
    int number;
    const char *title;
    OptionsPage *(*make)(KVPresentation *);
    // Left out of the dialog when there is no presentation as it is first filled.
    bool needsPresentation;
    const char *feature = nullptr; ///< without which the product has no such page
} kPages[] = {
    { 0, QT_TR_NOOP("View"), makeViewOptions, false },
    { 1, QT_TR_NOOP("Edit"), makeEditOptions, false },
    { 2, QT_TR_NOOP("General and Save"), makeGeneralOptions, false },
    { 3, QT_TR_NOOP("Backup Setting"), makeBackupOptions, false },
    { 4, QT_TR_NOOP("Print"), makePrintOptions, true },
    { 5, QT_TR_NOOP("Spell Check"), makeSpellingOptions, false, "SpellCheck" },
    { 6, QT_TR_NOOP("Security"), makeSecurityOptions, true },
    { 7, QT_TR_NOOP("Feedback"), makeFeedbackOptions, false },
    { 8, QT_TR_NOOP("Language"), makeLanguageOptions, false },
    { 9, QT_TR_NOOP("Trust Center"), makeTrustOptions, false },
    { 10, QT_TR_NOOP("Customize Ribbon"), makeRibbonOptions, false },
    { 11, QT_TR_NOOP("Quick Access Toolbar"), makeQuickAccessOptions, false },
    { 13, QT_TR_NOOP("Services"), makeServicesOptions, false },
};
constexpr char PageNumber[] = "pageNumber"; // see IShellTabs
constexpr char LastPage[] = "OptionsPage"; ///< the dialog opens where it was closed

}

void KxVynOptionsListWidget::keyPressEvent(QKeyEvent *event)
{
    const bool isTab = event->key() == Qt::Key_Tab || event->key() == Qt::Key_Backtab;
    // An empty list goes to the base class too, which keeps the remainder below from dividing by
    // zero.
    if (!(event->modifiers() & Qt::ControlModifier) || !isTab || !count())
        return QListWidget::keyPressEvent(event);
    // Going back adds count() - 1 instead of taking 1 away, so the sum doesn't turn negative: with
    // 13 rows, row 0 leads to (0 + 12) % 13 = 12, the last one.
    setCurrentRow((currentRow() + (event->key() == Qt::Key_Tab ? 1 : count() - 1)) % count());
}

KxOptionsDlg::KxOptionsDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_list(new KxVynOptionsListWidget(this))
    , m_pages(new QTabWidget(this))
{
    setWindowTitle(tr("Options"));
    setWndClassName(this, "KxOptionsDlg");
    m_list->setObjectName(QStringLiteral("listWidget"));
    m_list->setAccessibleName(tr("Pages"));
    m_pages->setObjectName(QStringLiteral("tabWidget"));
    m_pages->setDocumentMode(true);
    m_pages->tabBar()->hide();
    for (QWidget *widget : { static_cast<QWidget *>(m_pages), static_cast<QWidget *>(m_pages->tabBar()) })
        widget->setFocusPolicy(Qt::NoFocus); // Tab would end there
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    auto *row = new QHBoxLayout;
    row->setSpacing(px(16));
    row->addWidget(m_list);
    row->addWidget(m_pages, 1);
    auto *column = new QVBoxLayout(this);
    column->addLayout(row, 1);
    column->addWidget(buttons);
    // accept() may refuse and leave the dialog open on a fault, so the command runs only once the
    // result says that it went through.
    connect(buttons->addButton(tr("Backup Center"), QDialogButtonBox::ResetRole), &QPushButton::clicked, this, [this] {
        accept();
        if (result() == Accepted)
            runCommand(CommandCall::here(CmdBackupManagement));
    });
    connect(buttons, &QDialogButtonBox::accepted, this, &KxOptionsDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    // The two connections call each other, but it ends there: setting the index that is already
    // current sends no signal.
    connect(m_list, &QListWidget::currentRowChanged, m_pages, &QTabWidget::setCurrentIndex);
    connect(m_pages, &QTabWidget::currentChanged, m_list, [this](int page) { m_list->setCurrentRow(page); });
    const QSize room = screen()->availableSize() - QSize(px(20), px(60));
    resize(KQIVStyle::dpiScaledSize({ 860, 620 }).boundedTo(room));
}

int KxOptionsDlg::dialogType() const
{
    return OptionsDialog;
}

// The casts hold because dialogUpdate() is what fills m_pages, and it adds nothing but scroll
// areas with an OptionsPage inside.
QVector<OptionsPage *> KxOptionsDlg::pages() const
{
    QVector<OptionsPage *> all;
    for (int i = 0; i < m_pages->count(); ++i)
        all.append(static_cast<OptionsPage *>(static_cast<QScrollArea *>(m_pages->widget(i))->widget()));
    return all;
}

HRESULT KxOptionsDlg::dialogUpdate()
{
    // An object of another type, or none, gives null here, and the active presentation takes its
    // place.
    auto *presentation = dynamic_cast<KVPresentation *>(objParam());
    if (!presentation)
        presentation = KVApplication::getInstance()->activePresentation();
    // Pages are made once. Later calls skip this and only load values again, so what people
    // selected in the list stays.
    if (!m_pages->count()) {
        for (const auto &page : kPages) {
            const bool isSupported = !page.feature || zrt::product::isSupported(QLatin1String(page.feature));
            if (!isSupported || (page.needsPresentation && !presentation))
                continue;
            auto *scroll = new QScrollArea(m_pages);
            scroll->setFrameShape(QFrame::NoFrame);
            scroll->setFocusPolicy(Qt::NoFocus);
            scroll->setWidgetResizable(true);
            scroll->setWidget(page.make(presentation));
            scroll->setProperty(PageNumber, page.number);
            const QString title = tr(page.title);
            m_pages->addTab(scroll, title);
            m_list->addItem(title);
            m_list->item(m_list->count() - 1)->setSizeHint({ m_list->sizeHintForColumn(0), px(28) });
        }
        registerPageControl(m_pages);
        m_list->setFixedWidth(m_list->sizeHintForColumn(0) + px(32));
        // 0 is the number of the first page, used when no last page has been stored.
        QVariant last = 0;
        dialogGetValue(LastPage, &last);
        showPage(last.toInt());
        // The signal for the first tab came before the list had a row to select, and showing that
        // same tab again sends none, so the row is set by hand.
        m_list->setCurrentRow(m_pages->currentIndex());
        m_list->setFocus();
    }
    // A page asked for by the caller wins over the remembered one.
    if (const auto *number = static_cast<const int *>(userData()))
        showPage(*number);
    for (OptionsPage *page : pages())
        page->load();
    return S_OK;
}

void KxOptionsDlg::showPage(int number)
{
    // Searches from the back and stops at 0 without comparing it, so an unknown number such as 12,
    // or a page that was left out, ends at the first tab.
    int tab = m_pages->count() - 1;
    while (tab > 0 && m_pages->widget(tab)->property(PageNumber) != number)
        --tab;
    m_pages->setCurrentIndex(tab);
}

void KxOptionsDlg::accept()
{
    // Nothing is written before everything can be.
    for (OptionsPage *page : pages())
        page->findFaults(*this);
    // Faults keep the dialog open, and neither the last page nor any setting has been written at
    // this point.
    if (!checkErrorList())
        return;
    dialogSetValue(LastPage, m_pages->currentWidget()->property(PageNumber));
    for (OptionsPage *page : pages()) {
        // A disabled page is still asked for faults above, but it writes nothing.
        if (page->isEnabled())
            page->apply();
    }
    KVApplication::getInstance()->firePresentationsChanged();
    KxShellDialog::accept();
}
