/*
 * Edits the list of people who may open a presentation, with their rights, last day and password.
 * Each reader is a row of widgets in a table, and m_locks holds the reader's lock at the same
 * index. dialogUpdate fills the rows from the document. accept reads them back, checks names and
 * dates itself and leaves the rest to setReaders, whose failures become errors at the table. The
 * dialog closes only when both checks of the error list pass.
 */
#include "vyn/ui/dialogs/document/readers_dialog.h"

#include "core/app/application/application.h"
#include "core/app/popup/popup.h"
#include "core/app/style/style.h"
#include "core/runtime/services.h"
#include "core/runtime/typed_date.h"
#include "vyn/application/presentation/permission.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/model/document/presentation.h"

#include <QAction>
#include <QApplication>
#include <QCalendarWidget>
#include <QComboBox>
#include <QDialogButtonBox>
#include <QHeaderView>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QTableWidget>
#include <QVBoxLayout>

using P = PermissionEntry;

// The rights travel as the data of the combo box entries: addRow selects the entry whose rights
// equal those of the reader, and accept reads the data back. A changed combination here thus
// changes which stored readers are recognized.
static constexpr struct {
    const char *text;
    uint32_t rights;
} kLevels[] = {
    { QT_TRANSLATE_NOOP("KReadersDialog", "Read"), P::View },
    { QT_TRANSLATE_NOOP("KReadersDialog", "Read, copy and print"), P::View | P::Copy | P::Print },
    { QT_TRANSLATE_NOOP("KReadersDialog", "Change"), P::View | P::Edit | P::Save | P::Copy | P::Print | P::RunPrograms },
    { QT_TRANSLATE_NOOP("KReadersDialog", "Full Control"), P::FullControl },
};

namespace {

/// Nothing typed means no end.
class LastDayEdit final : public QLineEdit {
public:
    explicit LastDayEdit(const QDate &last)
    {
        setPlaceholderText(KReadersDialog::tr("Unrestricted"));
        write(last);
        // People see what was understood.
        connect(this, &QLineEdit::editingFinished, this, [this] {
            // Text that can't be read as a date stays as typed, so that accept can point at it.
            if (day().isValid())
                write(day());
        });
        QAction *choose = addAction(KApplication::loadIcon(QStringLiteral("arrawDown")), TrailingPosition);
        choose->setToolTip(KReadersDialog::tr("Date"));
        connect(choose, &QAction::triggered, this, &LastDayEdit::openCalendar);
    }
    // Empty text and unreadable text are told apart in accept, which looks at the text as well.
    QDate day() const { return readDate(text()); }

private:
    // An invalid date becomes an empty text, which brings back the placeholder.
    void write(const QDate &date) { setText(date.toString(Qt::ISODate)); }
    void openCalendar()
    {
        auto *calendar = new QCalendarWidget(this);
        calendar->setWindowFlags(Qt::Popup);
        // A new calendar is made each time, so it has to delete itself whether a day was chosen or
        // it was just closed.
        calendar->setAttribute(Qt::WA_DeleteOnClose);
        // The limit holds for the calendar only; a typed day isn't held to it.
        calendar->setMinimumDate(QDate::currentDate());
        if (day().isValid())
            calendar->setSelectedDate(day());
        const auto choose = [this, calendar](const QDate &chosen) {
            write(chosen);
            calendar->close();
        };
        // A click with the mouse sends clicked, the Enter key sends activated; both must choose.
        connect(calendar, &QCalendarWidget::clicked, this, choose);
        connect(calendar, &QCalendarWidget::activated, this, choose);
        calendar->move(KPopupWidget::placeBeside({ mapToGlobal(QPoint()), size() }, calendar->sizeHint()));
        calendar->show();
    }
};

}

KReadersDialog::KReadersDialog(QWidget *parent)
    : KxShellDialog(parent)
    , m_table(new QTableWidget(0, ColumnCount, this))
{
    setWindowTitle(tr("Restricted Access"));
    setWndClassName(this, "KReadersDialog");
    m_table->setHorizontalHeaderLabels({ tr("Name or mail address"), tr("Permission"), tr("Until"), tr("Password") });
    m_table->horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    m_table->verticalHeader()->hide();
    m_table->setTabKeyNavigation(false); // the fields in its cells take the keys
    m_table->setAccessibleName(windowTitle());
    auto *note = new QLabel(tr("Everyone gets their own password. Only this program enforces the permissions."));
    note->setWordWrap(true);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
    // Buttons with ResetRole send neither accepted nor rejected, so the dialog stays open.
    connect(buttons->addButton(tr("&Add"), QDialogButtonBox::ResetRole), &QPushButton::clicked, this, [this] {
        addRow({ {}, P::View });
        field<QLineEdit>(m_table->rowCount() - 1, Name)->setFocus();
    });
    connect(buttons->addButton(tr("&Remove"), QDialogButtonBox::ResetRole), &QPushButton::clicked, this, [this] {
        const int row = m_table->currentRow();
        if (row < 0)
            return;
        m_table->removeRow(row);
        // The locks must move up with the rows. With three readers and row 1 removed, the last one
        // becomes row 1 and would otherwise be given the lock of the removed one.
        m_locks.remove(row);
    });
    connect(buttons, &QDialogButtonBox::accepted, this, &KReadersDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    auto *column = new QVBoxLayout(this);
    column->addWidget(note);
    column->addWidget(m_table);
    column->addWidget(buttons);
}

template <class Field> Field *KReadersDialog::field(int row, Column column) const
{
    // The cast isn't checked. Callers must name the type that addRow put into that column.
    return static_cast<Field *>(m_table->cellWidget(row, column));
}

void KReadersDialog::addRow(const DocumentReader &reader)
{
    const int row = m_table->rowCount();
    m_table->insertRow(row);
    // Appended together with the new row, so that m_locks[row] belongs to it.
    m_locks.append(reader.lock);
    auto *name = new QLineEdit(reader.name);
    auto *rights = new QComboBox;
    for (const auto &level : kLevels) {
        rights->addItem(tr(level.text), level.rights);
        if (level.rights == reader.rights)
            rights->setCurrentIndex(rights->count() - 1);
    }
    auto *lastDay = new LastDayEdit(reader.lastDay);
    auto *password = new QLineEdit;
    password->setEchoMode(QLineEdit::Password);
    // A stored password is never shown. The placeholder tells that leaving the field empty keeps
    // it.
    password->setPlaceholderText(reader.lock.isEmpty() ? QString() : tr("Unchanged"));
    const std::pair<Column, QWidget *> fields[] = { { Name, name }, { Rights, rights }, { LastDay, lastDay }, { Password, password } };
    for (const auto &[column, widget] : fields) {
        widget->setAccessibleName(m_table->horizontalHeaderItem(column)->text());
        m_table->setCellWidget(row, column, widget);
        // Whoever writes there means that row, also for "Remove".
        connect(qApp, &QApplication::focusChanged, widget, [this, widget = widget, column = column](QWidget *, QWidget *now) {
            // The row is looked up from the place of the widget at that moment, since rows above
            // may have been removed after it was added. The widget is also the context of the
            // connection, which therefore ends when its row is removed.
            if (now == widget)
                m_table->setCurrentCell(m_table->indexAt(widget->pos()).row(), column);
        });
    }
}

HRESULT KReadersDialog::dialogUpdate()
{
    // Loading again would add every reader twice and mix them with what was typed.
    if (m_presentation)
        return S_OK;
    m_presentation = dynamic_cast<KVPresentation *>(objParam());
    if (!m_presentation)
        return E_FAIL;
    const DocumentReaders readers = readersOf(m_presentation->coreDocument());
    for (const DocumentReader &reader : readers.all)
        addRow(reader);
    // A new list starts with the current user in full control, as setReaders refuses a list in
    // which nobody keeps that for good.
    if (readers.isEmpty())
        addRow({ getCurrentUserName(), P::FullControl });
    resize(px(620), px(320));
    return S_OK;
}

/// Of those who keep their passwords, though another one's key may stand in their place.
static QString unsureAmong(const QVector<DocumentReader> &readers, const QStringList &passwords, const DocumentReaders &known)
{
    // Rows are matched by their lock and not by name, so a reader who was just renamed is still
    // found, and under the new name. If two are unsure and one has a new password typed, only the
    // other is listed.
    QStringList names;
    for (const DocumentReader &reader : known.all) {
        for (int i = 0; i < readers.size() && !reader.isSure; ++i) {
            if (readers[i].lock == reader.lock && passwords[i].isEmpty())
                names.append(readers[i].name);
        }
    }
    return names.join(QLatin1String(", "));
}

void KReadersDialog::accept()
{
    removeError(m_table); // of the last time, which would keep people from trying again
    QVector<DocumentReader> readers;
    QStringList passwords, names;
    for (int row = 0; row < m_table->rowCount(); ++row) {
        auto *name = field<QLineEdit>(row, Name), *password = field<QLineEdit>(row, Password);
        auto *lastDay = field<LastDayEdit>(row, LastDay);
        // Index i of readers and of passwords always stands for row i; setReaders and unsureAmong
        // get both lists.
        readers.append({ name->text().trimmed(), field<QComboBox>(row, Rights)->currentData().toUInt(), lastDay->day(), m_locks[row] });
        // Not trimmed, unlike the name: blanks at the ends of a password count.
        passwords.append(password->text());
        removeError(name);
        removeError(password);
        removeError(lastDay);
        // Names are compared after trimming, so "Guest" and " Guest " clash, and the later row
        // gets the error. The name joins the list only after this test, or each would clash with
        // itself.
        if (readers.last().name.isEmpty() || names.contains(readers.last().name))
            addError(name, tr("Each reader needs a name of his own."));
        if (!lastDay->text().trimmed().isEmpty() && !lastDay->day().isValid())
            addError(lastDay, tr("This is no date."));
        names.append(readers.last().name);
    }
    if (!checkErrorList())
        return;
    // Reached only with usable names and dates. An empty password goes along as it is, and the
    // lock tells whose it was.
    const HRESULT hr = setReaders(m_presentation->coreDocument(), readers, passwords);
    if (hr == E_ACCESSDENIED)
        addError(m_table, tr("Somebody must have full control for ever, or nobody could change this list again."));
    else if (hr == IoPasswordNeeded)
        addError(m_table, tr("Others may have changed this list since you did, or it comes from an older version. So that nobody else can go on reading, these need new passwords: %1")
                              .arg(unsureAmong(readers, passwords, readersOf(m_presentation->coreDocument()))));
    else if (FAILED(hr))
        addError(m_table, tr("Each reader needs a password of his own."));
    // Asked again for the errors that setReaders led to. They keep the dialog open with everything
    // typed still in it.
    if (!checkErrorList())
        return;
    m_presentation->setSaved(false);
    KxShellDialog::accept();
}
