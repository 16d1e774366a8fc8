/*
 * Sets the snapping and spacing of a presentation's grid, and which grid lines and guides the
 * program shows. The spacing is typed in centimetres but kept in points, so it is rounded to
 * thousandths before it is compared or stored. OK checks the spacing first, and one that can't be
 * used keeps the dialog open with nothing written. Then the two values of the presentation go into
 * one undo step, if either has changed, and the settings of the program follow outside that step.
 */
#include "vyn/ui/dialogs/view/grid_dialog.h"

#include "core/app/style/style.h"
#include "core/app/widgets/combo_box.h"
#include "core/app/widgets/unit_edit.h"
#include "core/base/strings.h"
#include "core/layer/document_rights.h"
#include "core/runtime/texts.h"
#include "core/store/trans_guard.h"
#include "vyn/api/interfaces/presentation.h"
#include "vyn/api/interfaces/settings.h"
#include "vyn/application/application.h"
#include "vyn/commands/view/view_types.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QLabel>
#include <QLineEdit>
#include <QVBoxLayout>

#include <cmath>

namespace {

// A point is 1/72 inch and an inch 2.54 cm, which makes about 28.35 points to the centimetre.
constexpr double Least = 0.1, Most = 5.079, PointsOfCentimetre = 72 / 2.54;

// The box lists these in the same order, so an index in one is an index in the other. The texts
// carry the class name as their context because its tr() looks them up there.
const struct {
    const char *text;
    double centimetres;
} kSpacings[] = { { QT_TRANSLATE_NOOP("KxGridAndGuidsDlg", "8 grid per cm"), 0.125 },
    { QT_TRANSLATE_NOOP("KxGridAndGuidsDlg", "6 grid per cm"), 0.167 },
    { QT_TRANSLATE_NOOP("KxGridAndGuidsDlg", "5 grid per cm"), 0.2 },
    { QT_TRANSLATE_NOOP("KxGridAndGuidsDlg", "4 grid per cm"), 0.25 },
    { QT_TRANSLATE_NOOP("KxGridAndGuidsDlg", "3 grid per cm"), 0.333 },
    { QT_TRANSLATE_NOOP("KxGridAndGuidsDlg", "2 grid per cm"), 0.5 },
    { QT_TRANSLATE_NOOP("KxGridAndGuidsDlg", "1 cm"), 1 }, { QT_TRANSLATE_NOOP("KxGridAndGuidsDlg", "2 cm"), 2 },
    { QT_TRANSLATE_NOOP("KxGridAndGuidsDlg", "3 cm"), 3 }, { QT_TRANSLATE_NOOP("KxGridAndGuidsDlg", "4 cm"), 4 },
    { QT_TRANSLATE_NOOP("KxGridAndGuidsDlg", "5 cm"), 5 } };

double rounded(double centimetres)
{
    // The presentation gives its points as a float, so 0.2 cm comes back from about 5.669 points
    // slightly off. Unrounded, qFuzzyCompare() would find neither the usual value nor an unchanged
    // one.
    return std::round(centimetres * 1000) / 1000;
}

const NamedText kStep { "Grid and Guides" };

}

KxGridAndGuidsDlg::KxGridAndGuidsDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_spacing(new KComboBox(this))
{
    setWindowTitle(tr("Grid and Guides"));
    setWndClassName(this, "KxGridAndGuidsDlg");
    auto *column = new QVBoxLayout(this);
    QVBoxLayout *section = nullptr;
    // check() adds to the group made last, so the order of the calls below is the layout.
    const auto group = [&](const QString &title) {
        auto *box = new QGroupBox(title, this);
        section = new QVBoxLayout(box);
        column->addWidget(box);
    };
    const auto check = [&](const QString &text) {
        auto *box = new QCheckBox(text, this);
        section->addWidget(box);
        return box;
    };
    group(tr("Snap to"));
    m_snap = check(tr("Snap objects to &grid"));
    group(tr("Grid settings"));
    auto *row = new QHBoxLayout;
    auto *label = new QLabel(tr("S&pacing:"), this);
    label->setBuddy(m_spacing);
    m_spacing->setEditable(true);
    // Otherwise Enter would add the typed text as an item, for which kSpacings has no entry.
    m_spacing->setInsertPolicy(QComboBox::NoInsert);
    m_spacing->setCompleter(nullptr); // it would make "2 grid per cm" of a 2
    m_spacing->setToolTip(tr("Enter 0.1 cm to 5.079 cm of value"));
    for (const auto &spacing : kSpacings)
        m_spacing->addItem(tr(spacing.text));
    row->addWidget(label);
    row->addWidget(m_spacing, 1);
    row->addWidget(new QLabel(KUnitDefine::shownName(KUnitDefine::Centimeters), this));
    section->addLayout(row);
    m_grid = check(tr("&Display grid on screen"));
    group(tr("Guide settings"));
    m_guides = check(tr("D&isplay drawing guides on screen"));
    m_smartGuides = check(tr("&Display smart guides on screen"));
    m_follow = check(tr("&Objects follow with guides"));
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    column->addWidget(buttons);
    column->setSizeConstraint(QLayout::SetFixedSize);
    connect(m_guides, &QCheckBox::toggled, m_follow, &QWidget::setEnabled);
    // A usual value stands there as its number.
    connect(m_spacing, &QComboBox::editTextChanged, this, [this](const QString &text) {
        // Choosing "4 grid per cm" puts that text in the field, where it becomes 0.25. This change
        // brings the signal back once more, but 0.25 is no item, so it ends there.
        const int named = m_spacing->findText(text, Qt::MatchExactly | Qt::MatchCaseSensitive);
        if (named < 0)
            return;
        m_spacing->setEditText(textOf(kSpacings[named].centimetres));
        m_spacing->lineEdit()->selectAll();
    });
    connect(buttons, &QDialogButtonBox::accepted, this, &KxGridAndGuidsDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

int KxGridAndGuidsDlg::dialogType() const
{
    return GridDialog;
}

QString KxGridAndGuidsDlg::textOf(double centimetres) const
{
    // In the locale of the dialog, with which accept() reads it again.
    return locale().toString(centimetres, 'g', 6);
}

HRESULT KxGridAndGuidsDlg::dialogUpdate()
{
    const auto info = zbase::queryInterface<IKPresentationInfo>(objParam());
    m_presentation = dynamic_cast<KVPresentation *>(info.get());
    if (!m_presentation)
        return E_FAIL;
    IKSettings *settings = KVApplication::getInstance()->settings();
    oldapi::ZavTriState snaps {};
    forScripts(m_presentation.get())->get_SnapToGrid(&snaps);
    m_snap->setChecked(snaps);
    m_snap->setEnabled(mayDo(m_presentation.get(), RightEdit));
    m_grid->setChecked(settings->number(Setting::ShowGridLine));
    m_guides->setChecked(settings->number(Setting::ShowGuideLine));
    // toggled() comes only with a change: with the guides off from the start, nothing else would
    // disable this box.
    m_follow->setEnabled(m_guides->isChecked());
    m_smartGuides->setChecked(settings->number(Setting::ShowSmartGuideLines));
    m_follow->setChecked(settings->number(Setting::ObjectFollowGuideLine));
    float points = 0;
    forScripts(m_presentation.get())->get_GridDistance(&points);
    m_shown = rounded(double(points) / PointsOfCentimetre);
    // Choosing an index also replaces the text of an editable box, so the real spacing is written
    // after it. 1.5 cm matches no item: the first one stays current, with 1.5 in the field.
    m_spacing->setCurrentIndex(0);
    for (int i = 0; i < int(std::size(kSpacings)); ++i) {
        if (qFuzzyCompare(kSpacings[i].centimetres, m_shown))
            m_spacing->setCurrentIndex(i);
    }
    m_spacing->setEditText(textOf(m_shown > 0 ? m_shown : kSpacings[0].centimetres));
    return S_OK;
}

void KxGridAndGuidsDlg::accept()
{
    if (!m_presentation)
        return KxShellDialog::accept();
    bool isLength = false;
    const double wanted = KUnitDefine::typedLength(m_spacing->currentText(), locale(), KUnitDefine::Centimeters, KUnitDefine::Centimeters, &isLength);
    // 5.08 turns into 5.079, which a second OK accepts. Text that is no length gives way to the
    // spacing shown at the start.
    if (!isLength || wanted < Least || wanted > Most) {
        m_spacing->setEditText(textOf(isLength ? qBound(Least, wanted, Most) : m_shown));
        m_spacing->setFocus();
        m_spacing->lineEdit()->selectAll();
        return;
    }
    oldapi::ZavTriState snapped {};
    forScripts(m_presentation.get())->get_SnapToGrid(&snapped);
    // Without a difference there is no undo step. The typed spacing is rounded for this, as
    // m_shown was.
    if (bool(snapped) != m_snap->isChecked() || !qFuzzyCompare(rounded(wanted), m_shown)) {
        KTransToolGuard step(&m_presentation->undo(), kStep);
        forScripts(m_presentation.get())->put_SnapToGrid(oldapi::ZavTriState(m_snap->isChecked() ? -1 : 0));
        forScripts(m_presentation.get())->put_GridDistance(float(rounded(wanted) * PointsOfCentimetre));
        step.done = 1;
    }
    KVApplication *program = KVApplication::getInstance();
    program->settings()->SetValue(Setting::ShowGridLine, m_grid->isChecked());
    program->setShowSmartGuideLines(m_smartGuides->isChecked());
    program->setObjectFollowGuideLine(m_follow->isChecked());
    program->setShowGuideLine(m_guides->isChecked());
    program->firePresentationsChanged();
    KxShellDialog::accept();
}
