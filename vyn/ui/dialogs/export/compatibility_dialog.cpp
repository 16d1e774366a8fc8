// A presentation is about to be saved for older programs.
#include "core/app/dialog/shell_dialog.h"
#include "core/app/style/style.h"
#include "vyn/application/presentation/output/output.h"
#include "vyn/io/compatibility/compatibility_checker.h"
#include "vyn/ui/dialogs/dialogs.h"

#include <QHeaderView>
#include <QLabel>
#include <QPushButton>
#include <QTableWidget>
#include <QVBoxLayout>

namespace {

/// User data: the lines of the checker.
class KxCompatibilityCheckerDlg : public KxShellDialog {
    Q_OBJECT
public:
    // Builds the fixed parts only; the findings come later through dialogUserdataChanged, so the
    // table has columns here but no rows.
    explicit KxCompatibilityCheckerDlg(QWidget *parent);
    int dialogType() const override { return CompatibilityDialog; }
    void dialogUserdataChanged() override;
    HRESULT dialogUpdate() override { return userData() ? S_OK : E_FAIL; }

private:
    void setMsgVisble(bool on);

    // Its checked state decides whether m_findings can be seen.
    QPushButton *m_influence;
    QTableWidget *m_findings;
};

KxCompatibilityCheckerDlg::KxCompatibilityCheckerDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_influence(new QPushButton(this))
    , m_findings(new QTableWidget(this))
{
    setWindowTitle(tr("Recommended to save as pptx"));
    setWndClassName(this, "KxCompatibilityCheckerDlg");
    auto *hint = new QLabel(tr("If you save this file in current format, you may not be able to change certain data inside. We "
                               "recommend you to save as pptx."),
        this);
    hint->setWordWrap(true);
    hint->setMinimumWidth(qRound(KQIVStyle::dpiScaled(450)));
    m_influence->setObjectName(QStringLiteral("compatibilityChecker_influenceLabel"));
    m_influence->setFlat(true);
    m_influence->setCheckable(true);
    m_influence->setCursor(Qt::PointingHandCursor);
    // Push buttons in a dialog are auto-default unless told otherwise, and this one could then
    // take the Enter key from the answers.
    m_influence->setAutoDefault(false);
    QPalette link = m_influence->palette(); // nobody would click on plain words
    link.setColor(QPalette::ButtonText, KAppSkin::instance()->colors().accent);
    m_influence->setPalette(link);
    m_findings->setColumnCount(2);
    m_findings->setShowGrid(false);
    m_findings->setFocusPolicy(Qt::NoFocus);
    m_findings->setSelectionMode(QAbstractItemView::NoSelection);
    m_findings->setEditTriggers(QAbstractItemView::NoEditTriggers);
    m_findings->horizontalHeader()->hide();
    m_findings->horizontalHeader()->setSectionResizeMode(QHeaderView::Stretch);
    m_findings->verticalHeader()->hide();
    m_findings->setMinimumHeight(qRound(KQIVStyle::dpiScaled(213)));

    auto *buttons = new QHBoxLayout;
    buttons->addStretch();
    // The number beside each text becomes the dialog's result, by which the caller tells the three
    // answers apart. Cancel gives the same Rejected as QDialog's own reject.
    const std::pair<QString, int> answers[] = { { tr("Save pptx"), SaveAsPptx }, { tr("Save Anyway"), KeepOldFormat }, { tr("Cancel"), Rejected } };
    for (const auto &[text, answer] : answers) {
        auto *button = new QPushButton(text, this);
        button->setDefault(answer == SaveAsPptx); // gets the keys before the words above
        // The answer is copied into the lambda, as the loop variable is gone by the time of the
        // click.
        connect(button, &QPushButton::clicked, this, [this, result = answer] { done(result); });
        buttons->addWidget(button);
    }
    auto *rows = new QVBoxLayout(this);
    // Ties the window to its size hint, so it grows when the findings open and shrinks when they
    // close; people can't resize it.
    rows->setSizeConstraint(QLayout::SetFixedSize);
    rows->addWidget(hint);
    rows->addWidget(m_influence, 0, Qt::AlignLeft);
    rows->addWidget(m_findings);
    rows->addLayout(buttons);
    connect(m_influence, &QPushButton::toggled, this, &KxCompatibilityCheckerDlg::setMsgVisble);
    // toggled is sent only on a change, so the first text and the hidden table have to be set by
    // hand.
    setMsgVisble(false);
}

void KxCompatibilityCheckerDlg::setMsgVisble(bool on)
{
    m_influence->setText(on ? tr("Potential data loss in slides:") : tr("Check potential data loss in slides"));
    m_findings->setVisible(on);
    if (!on)
        return;
    layout()->activate(); // before it the columns are too narrow for their words
    m_findings->resizeRowsToContents();
}

// Expects userData to point to the checker's vector of lines. The texts go into table items, so
// the vector is needed only during this call. Row heights are left to setMsgVisble, which measures
// them when the table is opened.
void KxCompatibilityCheckerDlg::dialogUserdataChanged()
{
    if (!userData())
        return;
    const auto &lines = *static_cast<const std::vector<KCompatibilityChecker::Line> *>(userData());
    m_findings->setRowCount(int(lines.size()));
    for (int row = 0; row < int(lines.size()); ++row) {
        const KCompatibilityChecker::Line &line = lines[size_t(row)];
        m_findings->setItem(row, 0, new QTableWidgetItem(line.text));
        m_findings->setItem(row, 1, new QTableWidgetItem(line.places));
        // A line without places is a heading: its first cell spans both columns and turns bold. A
        // line with places keeps its two cells, text on the left and places on the right.
        if (!line.places.isEmpty())
            continue;
        m_findings->setSpan(row, 0, 1, 2);
        QFont heading = font();
        heading.setBold(true);
        m_findings->item(row, 0)->setFont(heading);
    }
}

}

// The class is local to this file, so other code gets the dialog from here and sees only the
// interface.
IShellDialogInit *makeCompatibilityDialog(QWidget *parent)
{
    return new KxCompatibilityCheckerDlg(parent);
}

#include "compatibility_dialog.moc"
