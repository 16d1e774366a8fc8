/*
 * Describes the position and size groups as lists of fields, each with functions that read and
 * write one shape. Positions are kept from the slide's top left corner and shown from there or
 * from its centre; s_origins remembers which, one entry for each direction, shared by all panes. A
 * new origin first moves the shapes and is taken over for display at the next onUpdateDataRequest.
 * The size group gets fields that fit a picture to a chosen screen resolution.
 */
#include "vyn/ui/formatting/position_group.h"

#include "core/base/units.h"
#include "core/drawing/connector.h"
#include "core/drawing/format_imp.h"
#include "core/paint/variant_image.h"
#include "vyn/commands/dispatch/selection.h"
#include "vyn/model/document/presentation_operations.h"
#include "vyn/model/document/presentation_page_setup.h"

#include <array>

using drawing::AbstractShape;

namespace {

constexpr double FarthestCm = 5963.92;

using Extent = HRESULT (IPageSetup::*)(float *);

double slideExtent(Extent extent)
{
    IPresentation *document = selection::presentation();
    // Stays 0 without a presentation or page setup; the centre then falls on the corner, and
    // lengths are shown as they are stored.
    float size = 0;
    if (document && document->pageSetup())
        (document->pageSetup()->*extent)(&size);
    return size * EmuPerTwip;
}

// ---- Position ----

using Get = HRESULT (*)(AbstractShape *, QVariant &);
using Set = HRESULT (*)(AbstractShape *, const QVariant &);

/// Whether lengths are measured from the slide's centre. The next answer holds as soon as all shapes have moved.
struct Origin {
    bool isCenter, next;
} s_origins[2];

/// A length and what it is measured from. When that changes the length stays, and the shapes move.
void addPlace(std::vector<KFormatField> &fields, Origin *from, std::pair<const char *, const char *> labels, Get get, Set set, Extent extent)
{
    // A function and not a number, since the origin and the slide's size can both change after the
    // fields were made.
    const auto origin = [=] { return from->isCenter ? slideExtent(extent) / 2 : 0; };
    // On a slide 12192000 EMU wide the centre is at 6096000, so a shape whose left edge is at
    // 7000000 shows 904000 from the centre, and writing 904000 adds the 6096000 back. A position
    // that can't be read gives an empty value.
    fields.push_back({ labels.first, KFormatField::Length,
        [=](FormatItem &item) {
            QVariant value;
            return SUCCEEDED(get(item.shape(), value)) ? QVariant(value.toDouble() - origin()) : QVariant();
        },
        [=](FormatItem &item, const QVariant &value) { set(item.shape(), value.toDouble() + origin()); }, -FarthestCm,
        FarthestCm });
    fields.push_back({ labels.second, KFormatField::Choice, [=](FormatItem &) { return QVariant(int(from->isCenter)); },
        [=](FormatItem &item, const QVariant &value) {
            // Only next is set, because this runs for one shape after another and each needs the
            // same difference. From corner to centre it is 1 - 0, so a shape at 1000000 on that
            // slide moves to 7096000 and still shows 1000000; back again it is 0 - 1. If isCenter
            // changed here, the second shape would get 0 and stay behind.
            from->next = value.toInt() == 1;
            QVariant place;
            if (SUCCEEDED(get(item.shape(), place)))
                set(item.shape(), place.toDouble() + (from->next - from->isCenter) * slideExtent(extent) / 2);
        },
        0, 0,
        { KxVynFormatGroupContent_Position::tr("Top Left Corner"), KxVynFormatGroupContent_Position::tr("Center") } });
}

std::vector<KFormatField> placeFields()
{
    std::vector<KFormatField> fields;
    addPlace(fields, &s_origins[0], { QT_TR_NOOP("&Horizontal position"), QT_TR_NOOP("&From") }, Shape_Imp::_get_ShapeLeft, Shape_Imp::_put_ShapeLeft,
        &IPageSetup::getSlideWidth);
    addPlace(fields, &s_origins[1], { QT_TR_NOOP("&Vertical position"), QT_TR_NOOP("F&rom") }, Shape_Imp::_get_ShapeTop, Shape_Imp::_put_ShapeTop,
        &IPageSetup::getSlideHeight);
    return fields;
}

// ---- Size ----

constexpr std::array<QSize, 8> kScreens { QSize { 640, 480 }, { 800, 600 }, { 1024, 768 }, { 1280, 720 },
    { 1280, 1024 }, { 1600, 1200 }, { 1920, 1080 }, { 3840, 2160 } };

/// As large as it takes for each pixel of the picture to be one of the screen; empty for other shapes.
QSizeF bestSize(AbstractShape *shape, int screen)
{
    const drawing::Blip blip = shape->pictureProp().blip();
    const IKBlipAtom *atom = shape->isPicture() ? blip.blipAtom() : nullptr;
    if (!atom)
        return {};
    // The slide fills the screen in one direction only.
    const double ratio = qMax(slideExtent(&IPageSetup::getSlideWidth) / kScreens[size_t(screen)].width(),
        slideExtent(&IPageSetup::getSlideHeight) / kScreens[size_t(screen)].height());
    // A slide of 12192000 x 6858000 EMU on a screen of 1920 x 1080 gives 6350 for each pixel both
    // ways, so a picture of 960 x 540 becomes 6096000 x 3429000, half the slide each way. On 1024
    // x 768 the quotients are 11906.25 and about 8929.7, and the larger one counts.
    return QSizeF(atom->image().orgWidth(), atom->image().orgHeight()) * ratio;
}

bool isNear(const QSizeF &a, const QSizeF &b)
{
    // In EMU: 914400 to the inch divided by 96. Sizes that differ by less than this in both
    // directions count as equal, which absorbs rounding.
    constexpr double Pixel = 9525;
    return qAbs(a.width() - b.width()) < Pixel && qAbs(a.height() - b.height()) < Pixel;
}

void resize(AbstractShape *shape, const QSizeF &size)
{
    // Leaves shapes alone that have no best size, and also stops the zero size that results while
    // the slide's own size can't be had.
    if (size.isEmpty())
        return;
    // The second would follow the first where the ratio is locked; both have the picture's own.
    Shape_Imp::_put_ShapeWidth(shape, size.width());
    Shape_Imp::_put_ShapeHeight(shape, size.height());
}

std::vector<KFormatField> screenFields()
{
    // An index into kScreens, at first 1920 x 1080. Being static it is shared by all panes and
    // keeps its value when a pane is rebuilt; it isn't stored with the shapes.
    static int screen = 6;
    const auto isPicture = [](FormatItem &item) { return item.shape() && item.shape()->isPicture(); };
    // Worked out from the present size and not remembered, so resizing a picture by hand clears
    // the check.
    const auto isBest = [=](FormatItem &item) {
        return isPicture(item) && isNear(item.shape()->extents(), bestSize(item.shape(), screen));
    };
    QStringList names;
    for (const QSize &size : kScreens)
        names.append(QStringLiteral("%1 x %2").arg(size.width()).arg(size.height()));
    return {
        { QT_TR_NOOP("&Best scale for slide show"), KFormatField::Check,
            [=](FormatItem &item) { return QVariant(isBest(item)); },
            [](FormatItem &item, const QVariant &value) {
                // Unchecking changes nothing, as no earlier size is kept to go back to.
                if (value.toBool())
                    resize(item.shape(), bestSize(item.shape(), screen));
            },
            0, 0, {}, FormatReach::Members, isPicture },
        { QT_TR_NOOP("Res&olution"), KFormatField::Choice, [](FormatItem &) { return QVariant(screen); },
            [](FormatItem &item, const QVariant &value) {
                // bestSize uses the number as an index without a test of its own, so it is held
                // between 0 and 7 here.
                screen = qBound(0, value.toInt(), int(kScreens.size()) - 1);
                resize(item.shape(), bestSize(item.shape(), screen));
            },
            0, 0, names, FormatReach::Members, isBest },
    };
}

}

KxVynFormatGroupContent_Position::KxVynFormatGroupContent_Position(KxFormattingTp *pane, QWidget *parent)
    : KFormatFieldsContent(pane, tr("Move Object"), placeFields(), parent)
{
    setOfFrames(true);
}

void KxVynFormatGroupContent_Position::onUpdateDataRequest()
{
    // Has to come before the base reads the fields, whose values depend on isCenter. By now the
    // shapes have been moved to suit the new origin.
    for (Origin &origin : s_origins)
        origin.isCenter = origin.next;
    KFormatFieldsContent::onUpdateDataRequest();
    // A connector stands where its shapes are.
    AbstractShape *shape = selection::singleShape();
    const auto isDocked = [shape](int end) {
        zbase::tv_stdptr<IKShape> other;
        int site = 0;
        return SUCCEEDED(KConnectHelper2::GetConnectee(shape, end, other.put(), &site));
    };
    // One docked end is enough. The shape is tested first, so GetConnectee is never asked about a
    // null one.
    if (shape && shape->isConnector() && (isDocked(0) || isDocked(1)))
        setEnabled(false);
}

KxVynFormatGroupContent_Size::KxVynFormatGroupContent_Size(KxFormattingTp *pane, QWidget *parent)
    : KxFormatGroupContent_Size(pane, parent, screenFields())
{
}
