/*
 * Shows which placeholders a master has as ticks, and adds or deletes the difference on OK. The
 * table, the check boxes and the box numbers share one order. dialogUpdate() reads the ticks from
 * the master's shapes, and accept() looks at the shapes again before it changes them, so Cancel
 * leaves the master alone.
 */
#include "vyn/ui/dialogs/slides/master_layout_dialog.h"

#include "core/base/variant.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/commands/design/masters.h"

#include <QCheckBox>
#include <QDialogButtonBox>
#include <QGroupBox>
#include <QVBoxLayout>

using zbase::queryInterface;
using zbase::tv_stdptr;

/// In the numbers of scripts; a title slide's master has the second ones.
static constexpr struct {
    const char *text;
    // Either number counts as a match when searching; the first is the one used for adding.
    int type, otherType;
} kPlaceholders[] = { { QT_TRANSLATE_NOOP("KxMasterViewLayoutDlg", "&Title"), 1, 3 },
    { QT_TRANSLATE_NOOP("KxMasterViewLayoutDlg", "Te&xt"), 2, 4 }, { QT_TRANSLATE_NOOP("KxMasterViewLayoutDlg", "&Date"), 16, 16 },
    { QT_TRANSLATE_NOOP("KxMasterViewLayoutDlg", "&Slide number"), 13, 13 },
    { QT_TRANSLATE_NOOP("KxMasterViewLayoutDlg", "&Footer"), 15, 15 } };

KxMasterViewLayoutDlg::KxMasterViewLayoutDlg(QWidget *parent)
    : KxShellDialog(parent)
{
    setWindowTitle(tr("Master Layout"));
    setWndClassName(this, "KxMasterViewLayoutDlg");
    auto *group = new QGroupBox(tr("Placeholders"), this);
    auto *boxes = new QVBoxLayout(group);
    // Count has to equal the number of table rows, as it also bounds the loops that index the
    // table.
    for (int i = 0; i < Count; ++i)
        boxes->addWidget(m_boxes[i] = new QCheckBox(tr(kPlaceholders[i].text), group));
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    auto *column = new QVBoxLayout(this);
    column->addWidget(group);
    column->addWidget(buttons);
    column->setSizeConstraint(QLayout::SetFixedSize);
    setMinimumWidth(260);
    connect(buttons, &QDialogButtonBox::accepted, this, &QDialog::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
}

int KxMasterViewLayoutDlg::dialogType() const
{
    return MasterLayoutDialog;
}

/// The first placeholder that a box stands for; null when there is none.
static tv_stdptr<vynoldapi::Shape> findPlaceholder(IUnknown *object, int box)
{
    tv_stdptr<vynoldapi::Placeholders> all;
    // Stays 0 when the shapes or their placeholders can't be had, so the loop below never touches
    // the null collection.
    int32_t count = 0;
    const auto shapes = queryInterface<vynoldapi::Shapes>(object);
    if (shapes && SUCCEEDED(shapes->get_Placeholders(all.put())))
        all->get_Count(&count);
    // The collection counts from 1.
    for (int32_t i = 1; i <= count; ++i) {
        // New pointers in each round, so nothing is left over from the placeholder before. One
        // whose type can't be read is passed over.
        tv_stdptr<vynoldapi::Shape> shape;
        tv_stdptr<vynoldapi::PlaceholderFormat> format;
        int32_t type = 0;
        if (SUCCEEDED(all->Item(i, shape.put())) && SUCCEEDED(shape->get_PlaceholderFormat(format.put()))
            && SUCCEEDED(format->get_Type(&type)) && (type == kPlaceholders[box].type || type == kPlaceholders[box].otherType))
            return shape;
    }
    return {};
}

HRESULT KxMasterViewLayoutDlg::dialogUpdate()
{
    for (int i = 0; i < Count; ++i)
        m_boxes[i]->setChecked(findPlaceholder(objParam(), i) != nullptr);
    return S_OK;
}

void KxMasterViewLayoutDlg::accept()
{
    const auto shapes = queryInterface<vynoldapi::Shapes>(objParam());
    for (int i = 0; i < Count; ++i) {
        // Searched anew for each box, since a deletion or addition before may have shifted the
        // indexes.
        const auto there = findPlaceholder(objParam(), i);
        // Acts only where tick and master differ; a placeholder that stays ticked isn't recreated
        // and so keeps its place and format.
        if (there && !m_boxes[i]->isChecked())
            there->Delete();
        else if (!there && m_boxes[i]->isChecked())
            shapes->AddPlaceholder(kPlaceholders[i].type, -1, -1, -1, -1, nullptr);
    }
    KxShellDialog::accept();
}
