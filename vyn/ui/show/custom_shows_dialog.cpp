/*
 * Lists the custom shows of a presentation and lets the user create, edit, remove, copy or play
 * them. dialogUpdate must succeed first, as it supplies the presentation and the collection that
 * everything else uses. After each change fill rebuilds the list from the collection, so that row
 * n stands for show n + 1. On closing, the number of the show to play goes into the user data,
 * while the result code tells whether anything was changed.
 */
#include "vyn/ui/show/custom_shows_dialog.h"

#include "core/app/dialog/message_box.h"
#include "core/app/style/style.h"
#include "core/base/variant.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"
#include "vyn/ui/show/define_custom_show_dialog.h"

#include <QGridLayout>
#include <QLabel>
#include <QListWidget>
#include <QPushButton>
#include <QRegularExpression>

using zbase::tv_stdptr;

KxCustomShowsDlg::KxCustomShowsDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_list(new QListWidget(this))
{
    setWindowTitle(tr("Custom Slide Shows"));
    setWndClassName(this, "KxCustomShowsDlg");
    m_list->setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOff);
    auto *label = new QLabel(tr("C&ustom slide shows:"), this);
    label->setBuddy(m_list);
    auto *column = new QVBoxLayout;
    const auto add = [&](const QString &text, auto &&act) {
        auto *button = new QPushButton(text, this);
        // Keeps a button that gets the focus from becoming the default in place of Edit.
        button->setAutoDefault(false);
        column->addWidget(button);
        connect(button, &QPushButton::clicked, this, act);
        return button;
    };
    m_new = add(tr("&New..."), [this] { define(nullptr); });
    // The temporary smart pointer lives until define has returned, so the raw pointer holds while
    // the modal dialog is open.
    m_edit = add(tr("&Edit..."), [this] { define(currentShow().get()); });
    m_remove = add(tr("&Remove"), [this] { remove(); });
    m_copy = add(tr("Cop&y"), [this] { copy(); });
    column->addStretch();
    m_show = add(tr("&Show"), [this] { accept(); });
    add(tr("&Close"), [this] { reject(); });
    m_edit->setDefault(true);
    auto *grid = new QGridLayout(this);
    grid->addWidget(label, 0, 0);
    grid->addWidget(m_list, 1, 0);
    grid->addLayout(column, 1, 1);
    resize(KQIVStyle::dpiScaledSize(QSize(400, 280)));
    connect(m_list, &QListWidget::itemDoubleClicked, this, [this] { define(currentShow().get()); });
}

HRESULT KxCustomShowsDlg::dialogUpdate()
{
    m_presentation = dynamic_cast<KVPresentation *>(objParam());
    tv_stdptr<vynoldapi::SlideShowSettings> settings;
    // Fails as well when the object is no presentation, before the collection is touched.
    if (!m_presentation || FAILED(forScripts(m_presentation.get())->get_SlideShowSettings(settings.put()))
        || FAILED(settings->get_NamedSlideShows(m_shows.put())))
        return E_FAIL;
    fill(0);
    m_changed = false;
    (m_list->count() ? m_show : m_new)->setFocus();
    return S_OK;
}

void KxCustomShowsDlg::fill(int row)
{
    m_list->clear();
    int32_t count = 0;
    m_shows->get_Count(&count);
    // The collection counts from 1 and the list from 0. A show that can't be fetched still gets a
    // row, with an empty name, so the numbers of those after it stay right.
    for (int32_t i = 1; i <= count; ++i) {
        tv_stdptr<vynoldapi::NamedSlideShow> show;
        zbase::tv_bstr name;
        if (SUCCEEDED(m_shows->Item(KVariant(i), show.put())))
            show->get_Name(name.put());
        m_list->addItem(name.toQString());
        m_list->item(i - 1)->setToolTip(name.toQString());
    }
    // After the last of three shows is removed, row 2 becomes 1. In an empty list this gives -1,
    // no current row.
    m_list->setCurrentRow(qMin(row, m_list->count() - 1));
    const bool mayChange = m_presentation->coreDocument()->canEdit();
    m_new->setEnabled(mayChange);
    for (QPushButton *button : { m_edit, m_remove, m_copy })
        button->setEnabled(mayChange && count > 0);
    m_show->setEnabled(count > 0);
}

tv_stdptr<vynoldapi::NamedSlideShow> KxCustomShowsDlg::currentShow() const
{
    tv_stdptr<vynoldapi::NamedSlideShow> show;
    // Without a current row the pointer stays empty, and callers have to expect that.
    if (m_list->currentRow() >= 0)
        m_shows->Item(KVariant(int32_t(m_list->currentRow() + 1)), show.put());
    return show;
}

bool KxCustomShowsDlg::isTaken(const QString &name) const
{
    // MatchFixedString compares the whole text but ignores case by itself, so the second flag is
    // needed: "Tour" and "tour" are different names.
    return !m_list->findItems(name, Qt::MatchFixedString | Qt::MatchCaseSensitive).isEmpty();
}

/// The first number is put into the pattern whose name no show has.
QString KxCustomShowsDlg::freeName(const QString &pattern, const QString &end) const
{
    int number = 1;
    // The end is appended after arg has run, so a "%1" in a user's own name isn't replaced. With
    // numbers 1 and 3 taken the result is 2.
    while (isTaken(pattern.arg(number) + end))
        ++number;
    return pattern.arg(number) + end;
}

void KxCustomShowsDlg::define(vynoldapi::NamedSlideShow *show)
{
    // A double click on the list gets here even when the document can't be edited and the buttons
    // are disabled.
    if (!m_new->isEnabled())
        return;
    // For a new show the old count is the row it gets at the end of the list.
    const int row = show ? m_list->currentRow() : m_list->count();
    const QString name = show ? m_list->currentItem()->text() : freeName(tr("Custom show %1"));
    KxDefineCustomShowsDlg dialog(this, m_presentation.get(), show, name);
    if (runModal(&dialog) != QDialog::Accepted)
        return;
    fill(row);
    m_changed = true;
}

void KxCustomShowsDlg::remove()
{
    const int row = m_list->currentRow();
    if (const auto show = currentShow())
        show->Delete();
    fill(row);
    m_changed = true;
}

void KxCustomShowsDlg::copy()
{
    const auto source = currentShow();
    if (!source)
        return;
    // A copy of a copy counts on from the first one.
    const QString name = m_list->currentItem()->text();
    // A translation must keep both groups, as the second one is read as the base name. "Copy 2 of
    // A" and "Copy of A" both give "A".
    const auto match = QRegularExpression(tr("^Copy (\\d+ )?of (.*)")).match(name);
    const QString base = match.hasMatch() ? match.captured(2) : name;
    QString copied = tr("Copy of %1").arg(base);
    // Copying "A" gives "Copy of A", or "Copy 1 of A" if that is taken. Copying "Copy of A" goes
    // straight to the numbers.
    if (match.hasMatch() || isTaken(copied))
        copied = freeName(tr("Copy %1 of "), base);
    KTransToolGuard step(&m_presentation->undo(), tr("Custom Shows"));
    tv_stdptr<vynoldapi::NamedSlideShow> made;
    int32_t count = 0;
    m_shows->Add(zbase::tv_bstr(copied).get(), KVariant(), made.put());
    source->get_Count(&count);
    // If Add failed, the pointer is empty and the loop is skipped. Positions count from 1 in both
    // shows, which keeps the order of the slides.
    for (int32_t i = 1; made && i <= count; ++i) {
        int32_t id = 0;
        source->get_SlideID(i, &id);
        made->AddSlideID(i, id);
    }
    step.done = 1;
    fill(m_list->count());
    m_changed = true;
}

void KxCustomShowsDlg::close(int chosen)
{
    if (auto *answer = static_cast<int *>(userData()))
        *answer = chosen;
    // Accepted means that shows were changed, even if the user pressed Close; whether to play one
    // is told by the number alone.
    done(m_changed ? Accepted : Rejected);
}

void KxCustomShowsDlg::accept()
{
    // Without a current row this is -1 + 1 = 0, the same answer as reject gives.
    close(m_list->currentRow() + 1);
}

void KxCustomShowsDlg::reject()
{
    close(0);
}
