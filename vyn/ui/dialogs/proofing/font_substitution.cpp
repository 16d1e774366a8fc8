/*
 * Lists the fonts that a presentation names but the machine lacks, next to the families that stand
 * in for them, and lets the user pick others. dialogUpdate must run first: it fills the rows and
 * keeps the first state in m_before. A choice is written into the second column of the current
 * row, so the table itself holds what is pending. OK compares the rows with m_before and puts the
 * differences into the font table and the settings, while the permanent conversion also rewrites
 * the font names in the presentation. Clicks and the time on display are posted as usage events
 * along the way.
 */
#include "vyn/ui/dialogs/proofing/font_substitution.h"

#include "core/app/dialog/control_names.h"
#include "core/app/dialog/message_box.h"
#include "core/app/style/style.h"
#include "core/app/widgets/combo_box.h"
#include "core/runtime/services.h"
#include "core/runtime/settings.h"
#include "core/runtime/texts.h"
#include "core/text/font_table.h"
#include "core/text/fonts.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation_fonts.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/text/font_replacement.h"
#include "vyn/model/text/used_fonts.h"

#include <QDialogButtonBox>
#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QTreeWidget>
#include <QVBoxLayout>

static const NamedText kReplaceFonts { "Replace Missing Fonts" };

static void postUsage(const char *event, ZDcInfoC::Fields fields)
{
    // The fields come by value, so this addition stays out of the caller's set. A click on OK, for
    // example, goes out as tessal_font_popup_operationbtn_click with button_name "sure".
    fields.insert(QStringLiteral("from"), QStringLiteral("qiv_uniontips_view_btn"));
    ZDcInfoC::instance()->postGeneralEvent(QStringLiteral("tessal_font_popup_") + QLatin1String(event), fields);
}

static void postClick(const char *button)
{
    postUsage("operationbtn_click", { { "belong_page", "font_exchange_page" }, { "button_name", button } });
}

static zbase::tv_stdptr<IKFontTable> fontTable()
{
    // Stays empty when there is no presentation, so callers have to test what they get before
    // using it.
    zbase::tv_stdptr<IKFontTable> table;
    if (IPresentation *presentation = selection::presentation())
        presentation->getFontTable(table.put());
    return table;
}

KxFontSubstitutionDlg::KxFontSubstitutionDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_table(new QTreeWidget(this))
    , m_family(new KComboBox(this))
    , m_sample(new QLabel(this))
    , m_sentence(new QLabel(this))
{
    setWindowTitle(tr("Font substitutions"));
    setWndClassName(this, "KxFontSubstitutionDlg");
    const auto px = [](double length) { return int(KQIVStyle::dpiScaled(length)); };
    auto *intro = new QLabel(tr("These fonts are not on this computer. Their texts are displayed and printed with others:"), this);
    intro->setWordWrap(true);
    m_table->setHeaderLabels({ tr("Missing document font"), tr("Substituted font") });
    m_table->header()->setSectionResizeMode(QHeaderView::Stretch);
    m_table->setRootIsDecorated(false);
    m_table->setMinimumSize(px(400), px(160));
    m_sample->setFixedHeight(px(48));
    auto *label = new QLabel(tr("&Substituted font:"), this);
    label->setBuddy(m_family);
    auto *row = new QHBoxLayout;
    row->addWidget(label);
    row->addWidget(m_family, 1);
    auto *convert = new QPushButton(tr("Convert &Permanently..."), this);
    // Push buttons in a QDialog are auto-default, so without this the Enter key could start the
    // conversion.
    convert->setAutoDefault(false);
    // Asked once, while the dialog is built. OK needs no such check, since choosing a substitute
    // leaves the font names in the texts alone.
    convert->setEnabled(selection::mayChange());
    m_sentence->setWordWrap(true);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    // A button with the reset role triggers neither accepted nor rejected, so a click reaches
    // convert() and nothing else.
    buttons->addButton(convert, QDialogButtonBox::ResetRole);
    auto *column = new QVBoxLayout(this);
    column->addWidget(intro);
    column->addWidget(m_table, 1);
    column->addLayout(row);
    column->addWidget(m_sentence);
    column->addWidget(m_sample);
    column->addWidget(buttons);
    nameControls({ { "ltwMissSubstitutionFonts", m_table }, { "cmbSysFont", m_family }, { "labelViewAndPrint", m_sentence },
        { "btnPermanentConversion", convert }, { "btnBox", buttons } });
    connect(m_table, &QTreeWidget::currentItemChanged, this, &KxFontSubstitutionDlg::showRow);
    // This signal also fires when code changes the box, which is why dialogUpdate and showRow
    // block it while they do so.
    connect(m_family, &QComboBox::currentTextChanged, this, &KxFontSubstitutionDlg::choose);
    connect(convert, &QPushButton::clicked, this, &KxFontSubstitutionDlg::convert);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxFontSubstitutionDlg::accept);
    // Posted here and not in an override of reject(), because Escape also ends in reject() and is
    // no click on Cancel.
    connect(buttons, &QDialogButtonBox::rejected, this, [this] {
        postClick("cancel");
        reject();
    });
}

// Call it once per dialog, since rows and families are added without clearing the old ones. E_FAIL
// means either that there is no presentation or font table, or that no font is missing; the user
// gets a message just in the second case.
HRESULT KxFontSubstitutionDlg::dialogUpdate()
{
    IPresentation *presentation = selection::presentation();
    auto *table = dynamic_cast<KFontTable *>(fontTable().get());
    if (!presentation || !table)
        return E_FAIL;
    // Also those of texts that are new, and when nobody wants to be reminded.
    for (const QString &name : missingFonts(presentation))
        m_before.insert(name, table->renderFamily(table->indexOf(name), 0));
    {
        // The first entry added to an empty box becomes current, and the blocker keeps that change
        // from reaching choose().
        const QSignalBlocker quiet(m_family);
        m_family->addItems(TxFonts::families());
    }
    // A QMap runs in key order, so the rows are sorted by the name of the missing font and no name
    // comes twice.
    for (auto font = m_before.begin(); font != m_before.end(); ++font)
        new QTreeWidgetItem(m_table, { font.key(), font.value() });
    // Making the first row current runs showRow, which fills the box, the sentence and the sample.
    // With no rows the item is null and nothing is shown.
    m_table->setCurrentItem(m_table->topLevelItem(0));
    if (!m_before.isEmpty()) {
        postUsage("pagedisplay", { { "name", "font_exchange_page" } });
        // The clock runs only if there is something to show; done() takes a valid clock as the
        // sign that a display was reported.
        m_shown.start();
        return S_OK;
    }
    zMessageBox(parentWidget(), tr("No font substitution is necessary. All fonts used in this document are available."), {}, BoxInformation);
    return E_FAIL;
}

void KxFontSubstitutionDlg::showRow()
{
    const QTreeWidgetItem *shown = m_table->currentItem();
    if (!shown)
        return;
    // If the family is not in the box, findText gives -1 and the box goes blank. Unblocked, that
    // would call choose() with an empty name and wipe the row, so the signal is held back and
    // choose() gets the row's own text instead.
    const QSignalBlocker quiet(m_family);
    m_family->setCurrentIndex(m_family->findText(shown->text(1)));
    choose(shown->text(1));
}

void KxFontSubstitutionDlg::choose(const QString &family)
{
    QTreeWidgetItem *shown = m_table->currentItem();
    if (!shown)
        return;
    // The choice lives in the row alone until OK or the conversion, so Cancel has nothing to undo.
    shown->setText(1, family);
    QFont font(family);
    font.setPixelSize(int(KQIVStyle::dpiScaled(22)));
    m_sample->setFont(font);
    // The form of arg() with two values fills both places in one pass, so a font name that
    // contains "%2" is not filled in again.
    m_sentence->setText(tr("‘%1’ will be displayed and printed using ‘%2’.").arg(shown->text(0), family));
    m_sample->setText(tr("The quick brown fox 123"));
}

QMap<QString, QString> KxFontSubstitutionDlg::changes() const
{
    QMap<QString, QString> changes;
    for (int row = 0; row < m_table->topLevelItemCount(); ++row) {
        const QString name = m_table->topLevelItem(row)->text(0), family = m_table->topLevelItem(row)->text(1);
        // With A and B both on Arial at first, setting B to Carlito yields just B with Carlito,
        // and setting B back to Arial yields nothing. Rows without a family are left out.
        if (!family.isEmpty() && family != m_before.value(name))
            changes.insert(name, family);
    }
    return changes;
}

/// Texts keep the names of their fonts.
void KxFontSubstitutionDlg::showChoices()
{
    auto *table = dynamic_cast<KFontTable *>(fontTable().get());
    const QMap<QString, QString> changed = changes();
    // Without a font table the loop does not start, so the settings are not written either.
    for (auto font = changed.begin(); table && font != changed.end(); ++font) {
        // Presentations that are opened later follow the same choice.
        _zav_RegSetValue(RootUserAbsolute, u"Software\\talvane\\Office\\6.0\\vyn\\Font Mapping", wstr(font.key()), wstr(font.value()));
        table->SetMatchFamilyIndex(table->indexOf(font.key()), table->indexOf(font.value()));
    }
    // One refresh after the last change is enough for the whole set, and an OK without changes
    // skips it.
    if (!changed.isEmpty())
        refreshTexts(KVApplication::getInstance()->activePresentation());
}

void KxFontSubstitutionDlg::accept()
{
    showChoices();
    postClick("sure");
    KxShellDialog::accept();
}

void KxFontSubstitutionDlg::closeEvent(QCloseEvent *event)
{
    // A close event that arrives when the dialog is already hidden is not counted as a click.
    if (isVisible())
        postClick("close");
    KxShellDialog::closeEvent(event);
}

void KxFontSubstitutionDlg::done(int result)
{
    // Invalidating the clock afterwards makes a second done() post nothing. The time is in
    // milliseconds.
    if (m_shown.isValid())
        postUsage("pagedisplay", { { "name", "font_exchange_page" }, { "time", QString::number(m_shown.elapsed()) } });
    m_shown.invalidate();
    KxShellDialog::done(result);
}

void KxFontSubstitutionDlg::convert()
{
    // Posted before the question, so a conversion that is then declined counts as a click too.
    postClick("replace");
    if (zMessageBox(this, tr("Do you want to permanently convert all the missing fonts in this document to their substitute fonts?"),
               {}, BoxYesNo | BoxQuestion)
        != AnswerYes)
        return;
    // Stores the changed choices first, so presentations opened later follow them as well.
    showChoices();
    FontReplaceRequest request;
    // Unlike changes(), this takes every row. If A keeps its first substitute and B got a new one,
    // showChoices stores B alone, but both names are replaced in the texts.
    for (int row = 0; row < m_table->topLevelItemCount(); ++row)
        request.fonts.insert(m_table->topLevelItem(row)->text(0), m_table->topLevelItem(row)->text(1));
    selection::change(kReplaceFonts, [&] { return replaceFonts(selection::presentation(), request); });
    // The base version is called because the dialog's own accept() would run showChoices again and
    // post a click on OK as well.
    KxShellDialog::accept();
}
