/*
 * Shows the designs in a gallery and returns the picked one together with its use: for the
 * selection, for all, or for masters. A click makes an item current in the model, whose signal
 * then enables the buttons. A button writes the choice through userData() and accepts, so
 * dialogUpdate() must have succeeded first.
 */
#include "vyn/ui/dialogs/slides/involved_template_dialog.h"

#include "core/app/gallery/gallery_view.h"
#include "core/app/style/style.h"
#include "vyn/commands/design/design_commands.h"
#include "vyn/commands/dispatch/selection.h"

#include <QLabel>
#include <QPushButton>
#include <QVBoxLayout>

KxInvolvedTemplateDlg::KxInvolvedTemplateDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_designs(this, KxVynDesignModel::UsedAndBlank)
{
    setWindowTitle(tr("Involved Template"));
    auto *view = new KScrollGalleryView(&m_designs, {}, this);
    view->setGalleryViewWidth(px(420));
    view->setAccessibleName(windowTitle());
    view->setMaxHeight(px(240));
    auto *column = new QVBoxLayout(this);
    column->addWidget(new QLabel(tr("Select Involved Template"), this));
    column->addWidget(view);
    auto *row = new QHBoxLayout;
    row->addStretch();
    // Read once at construction; without slides only "Apply All" can become enabled.
    const bool hasSlides = !selection::slides().empty();
    const auto add = [&](const QString &text, const DesignUse &use, bool isPossible) {
        auto *button = new QPushButton(text, this);
        row->addWidget(button);
        button->setEnabled(false);
        connect(&m_designs, &KGalleryAbstractModel::currentIndexChanged, button, [=](int index) { button->setEnabled(isPossible && index >= 0); });
        // The design is looked up at the click, while the use was fixed when the button was made.
        connect(button, &QPushButton::clicked, this, [=] {
            *static_cast<DesignChoice *>(userData()) = { m_designs.usedAt(m_designs.currentIndex()), use };
            accept();
        });
    };
    add(tr("Apply Current"), kDesignForSelection, hasSlides);
    add(tr("Apply All"), kDesignForAll, true);
    add(tr("Apply Master"), kDesignForMasters, hasSlides);
    column->addLayout(row);
    column->setSizeConstraint(QLayout::SetFixedSize);
    connect(&m_designs, &KGalleryAbstractModel::indexClicked, &m_designs, [this](int index) { m_designs.setCurrentIndex(index); });
}

int KxInvolvedTemplateDlg::dialogType() const
{
    return InvolvedTemplateDialog;
}

HRESULT KxInvolvedTemplateDlg::dialogUpdate()
{
    if (!userData())
        return E_FAIL;
    // The items must be there before count() is used. The upper half of a design's number is its
    // position: with three designs and a blank one, count() is 4, so position 0 gives index 2 and
    // position 2 gives index 0. A negative number selects nothing.
    m_designs.fetchItems();
    // The newest design comes first, a blank one at the end.
    m_designs.setCurrentIndex(chosenDesign() >= 0 ? m_designs.count() - 2 - (chosenDesign() >> 16) : -1);
    return S_OK;
}
