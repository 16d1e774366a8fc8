#include "vyn/ui/formatting/position_group.h"

#include "core/app/widgets/combo_box.h"
#include "core/drawing/connector.h"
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
    const char *label, Get get, Set set, HRESULT (IPageSetup::*extent)(float *), std::shared_ptr<std::array<bool, 2>> fromCenter, size_t axis)
{
    const auto origin = [=] { return (*fromCenter)[axis] ? slideCenter(extent) : 0; };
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
    : KxVynFormatGroupContent_Position(pane, parent, std::make_shared<std::array<bool, 2>>())
{
}

KxVynFormatGroupContent_Position::KxVynFormatGroupContent_Position(
    KxFormattingTp *pane, QWidget *parent, Origins fromCenter)
    : KFormatFieldsContent(pane, tr("Move Object"),
        { place(QT_TR_NOOP("Hori&zontal"), Shape_Imp::_get_ShapeLeft, Shape_Imp::_put_ShapeLeft,
              &IPageSetup::getSlideWidth, fromCenter, 0),
            place(QT_TR_NOOP("&Vertical"), Shape_Imp::_get_ShapeTop, Shape_Imp::_put_ShapeTop,
                &IPageSetup::getSlideHeight, fromCenter, 1) },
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
    auto *grid = static_cast<QGridLayout *>(layout());
    const QString names[] = { tr("&From, across"), tr("F&rom, down") };
    for (size_t axis = 0; axis < 2; ++axis) {
        auto *from = new KFormatComboBox(this);
        from->addItems({ tr("Top Left Corner"), tr("Center") });
        auto *label = new QLabel(names[axis], this);
        label->setBuddy(from);
        const int row = grid->rowCount();
        grid->addWidget(label, row, 0);
        grid->addWidget(from, row, 1, Qt::AlignRight);
        connect(from, QOverload<int>::of(&QComboBox::activated), this, [=](int index) {
            (*m_fromCenter)[axis] = index == 1;
            onUpdateDataRequest();
        });
    }
}

void KxVynFormatGroupContent_Position::onUpdateDataRequest()
{
    KFormatFieldsContent::onUpdateDataRequest();
    // A connector stands where its shapes are.
    drawing::AbstractShape *shape = selection::singleShape();
    const auto isDocked = [shape](int end) {
        zbase::tv_stdptr<IKShape> other;
        int site = 0;
        return SUCCEEDED(KConnectHelper2::GetConnectee(shape, end, other.put(), &site));
    };
    if (shape && shape->isConnector() && (isDocked(0) || isDocked(1)))
        setEnabled(false);
}
