#include "vyn/ui/formatting/position_group.h"

#include "core/app/widgets/combo_box.h"
#include "core/drawing/format_imp.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"

#include <QGridLayout>
#include <QLabel>

namespace {

constexpr double TwipEmu = 635;
constexpr double FarthestCm = 5963.92;

using Get = HRESULT (*)(drawing::AbstractShape *, QVariant &);
using Set = HRESULT (*)(drawing::AbstractShape *, const QVariant &);

double slideCenter(HRESULT (IPageSetup::*extent)(float *))
{
    IPresentation *document = selection::presentation();
    float size = 0;
    if (document && document->pageSetup())
        (document->pageSetup()->*extent)(&size);
    return size * TwipEmu / 2;
}

KFormatField place(
    const char *label, Get get, Set set, HRESULT (IPageSetup::*extent)(float *), std::shared_ptr<bool> fromCenter)
{
    const auto origin = [=] { return *fromCenter ? slideCenter(extent) : 0; };
    return { label, KFormatField::Length,
        [=](FormatItem &item) {
            QVariant value;
            return SUCCEEDED(get(item.shape(), value)) ? QVariant(value.toDouble() - origin()) : QVariant();
        },
        [=](FormatItem &item, const QVariant &value) { set(item.shape(), value.toDouble() + origin()); },
        -FarthestCm, FarthestCm };
}

}

KxVynFormatGroupContent_Position::KxVynFormatGroupContent_Position(KxFormattingTp *pane, QWidget *parent)
    : KxVynFormatGroupContent_Position(pane, parent, std::make_shared<bool>(false))
{
}

KxVynFormatGroupContent_Position::KxVynFormatGroupContent_Position(
    KxFormattingTp *pane, QWidget *parent, std::shared_ptr<bool> fromCenter)
    : KFormatFieldsContent(pane, tr("Move Object"),
        { place(QT_TR_NOOP("Hori&zontal"), Shape_Imp::_get_ShapeLeft, Shape_Imp::_put_ShapeLeft,
              &IPageSetup::getSlideWidth, fromCenter),
            place(QT_TR_NOOP("&Vertical"), Shape_Imp::_get_ShapeTop, Shape_Imp::_put_ShapeTop,
                &IPageSetup::getSlideHeight, fromCenter) },
        parent)
    , m_fromCenter(std::move(fromCenter))
{
    setOfFrames(true);
}

void KxVynFormatGroupContent_Position::initUi()
{
    if (isInitialised())
        return;
    KFormatFieldsContent::initUi();
    auto *from = new KFormatComboBox(this);
    from->addItems({ tr("Top Left Corner"), tr("Center") });
    auto *label = new QLabel(tr("&From"), this);
    label->setBuddy(from);
    auto *grid = static_cast<QGridLayout *>(layout());
    const int row = grid->rowCount();
    grid->addWidget(label, row, 0);
    grid->addWidget(from, row, 1, Qt::AlignRight);
    connect(from, QOverload<int>::of(&QComboBox::activated), this, [this](int index) {
        *m_fromCenter = index == 1;
        onUpdateDataRequest();
    });
}
