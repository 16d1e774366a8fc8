/*
 * Puts Flash films on slides and hands them to an outside player. insertFlashFilms() reads a file
 * and asks backgroundOfFlashFilm() for its colour, which also decides whether it is a film at all.
 * It then paints a poster in that colour, inserts it as a picture and embeds the film's bytes in
 * that shape. Nothing here draws the film itself: playFlashFilm() starts the program that the
 * setting names.
 */
#include "vyn/automation/shapes/media/flash_film.h"

#include "core/api/enums.h"
#include "core/base/byte_source.h"
#include "core/base/unpacked.h"
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/shape.h"
#include "core/runtime/pass.h"
#include "vyn/api/interfaces/shape_faces.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/actions/action_settings.h"
#include "vyn/automation/shapes/actions/link_rules.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/io/filters/outside_program.h"
#include "vyn/io/objects/ole_object.h"
#include "vyn/model/records/action_settings.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/slide_base.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QFileInfo>
#include <QPainter>
#include <QUrl>
#include <QtEndian>

using zbase::tv_stdptr;

static const QString kPlayer = QStringLiteral("Support/FlashPlayerCommand");

bool isFlashFilm(const QString &path) { return path.endsWith(QLatin1String(".swf"), Qt::CaseInsensitive); }
bool hasFlashPlayer() { return hasOutsideProgram(kPlayer); }
bool playFlashFilm(const Pass &film)
{
    // The target is a URL, but the command takes a path in place of {file}.
    return startOutsideProgram(kPlayer, { { QLatin1String("{file}"), QUrl(film.target()).toLocalFile() } });
}

/// What follows the eight bytes of the head, which tell the length of all.
static QByteArray bodyOf(const QByteArray &film)
{
    constexpr int Head = 8, Longest = 256 << 20;
    // Eight bytes or fewer give an empty body, as mid() finds nothing there. Unpacking stops at
    // 256 MiB, since a small file can grow huge. Other heads, ZWS among them, give an empty body
    // too.
    if (film.size() <= Head || film.startsWith("FWS"))
        return film.mid(Head);
    return film.startsWith("CWS") ? unpacked(film.mid(Head), Longest) : QByteArray();
}

QColor backgroundOfFlashFilm(const QByteArray &film)
{
    enum Tag { End = 0, SetBackgroundColor = 9 };
    constexpr int LongLength = 0x3F;
    if (!film.startsWith("FWS") && !film.startsWith("CWS") && !film.startsWith("ZWS"))
        return {};
    const QByteArray body = bodyOf(film);
    // The frame: five bits say how many each of its four sides has. Then two bytes each for speed and count of pictures.
    const int sideBits = body.isEmpty() ? 0 : uchar(body[0]) >> 3;
    // The bits of the frame are rounded up to whole bytes: with 15 bits a side, 5 + 60 = 65 bits
    // take 9 bytes, and the first tag lies at 13.
    for (int at = (5 + 4 * sideBits + 7) / 8 + 4; at + 2 <= body.size();) {
        // The upper ten bits are the tag, the lower six its length: 0x0243 is tag 9 with 3 bytes.
        const int head = qFromLittleEndian<quint16>(body.constData() + at), tag = head >> 6;
        qint64 length = head & LongLength;
        at += 2;
        // 63 announces that the real length follows in four bytes. It may exceed an int, hence the
        // 64 bits.
        if (length == LongLength && at + 4 <= body.size()) {
            length = qFromLittleEndian<quint32>(body.constData() + at);
            at += 4;
        }
        if (tag == SetBackgroundColor && at + 3 <= body.size())
            return { uchar(body[at]), uchar(body[at + 1]), uchar(body[at + 2]) };
        // Comparing with what is left can't overflow, and it keeps the cast below exact. A 63
        // without its four bytes ends here too.
        if (tag == End || length > body.size() - at)
            break;
        at += int(length);
    }
    // A film that names no colour, or whose body can't be read, is still a film: callers take an
    // invalid colour for a refusal.
    return Qt::white;
}

static QImage poster(const QSizeF &size, const QColor &background)
{
    QImage picture(size.toSize(), QImage::Format_RGB32);
    picture.fill(background);
    QPainter painter(&picture);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.translate(QRectF(picture.rect()).center());
    // The middle is the origin by now. A poster of 672 by 351 gets a disc of radius 43.875.
    const double radius = qMin(size.width(), size.height()) / 8;
    painter.setPen(Qt::NoPen);
    painter.setBrush(QColor(0, 0, 0, 140));
    painter.drawEllipse(QPointF(), radius, radius);
    painter.setBrush(Qt::white);
    painter.drawPolygon(QPolygonF({ { -radius / 3, -radius / 2 }, { radius / 2, 0 }, { -radius / 3, radius / 2 } }));
    return picture;
}

HRESULT insertFlashFilms(KVPresentation *presentation, ISlideBase *page, const QStringList &paths, std::vector<tv_stdptr<vynoldapi::Shape>> *out)
{
    constexpr double Width = 0.7, Height = 0.65, Step = 25; // shares of the page, points
    VynShapeTree *tree = page->getShapeTree();
    // A slide of 960 by 540 points gives a poster of 672 by 351. The first lies at (144, 94.5),
    // the third 50 points further each way.
    const QSizeF slide = getSlideSizeF(page->getPresentation()) / TwipsPerPoint, size(slide.width() * Width, slide.height() * Height);
    tv_stdptr<vynoldapi::Shapes> shapes;
    tv_stdptr<IKDrawingDataMgr> data;
    HRESULT hr = createShapes(presentation, tree, shapes.put());
    if (SUCCEEDED(hr))
        hr = tree->GetDrawingDataMgr(data.put());
    const auto all = shapes.query<IVynShapesEx>();
    for (int i = 0; i < paths.size() && SUCCEEDED(hr); ++i) {
        const zbase::ByteSourcePtr bytes = zbase::fileSource(paths[i]);
        const QByteArray film = bytes ? bytes->read() : QByteArray();
        const QColor background = backgroundOfFlashFilm(film);
        // An unreadable file gives an empty film, so the same test refuses it. Films placed before
        // it stay on the page and in out; the caller's step has to settle them.
        if (!background.isValid() || !all)
            return E_INVALIDARG;
        const QPointF place((slide.width() - size.width()) / 2 + i * Step, (slide.height() - size.height()) / 2 + i * Step);
        tv_stdptr<IKBlipAtom> picture;
        tv_stdptr<oldapi::ZavShape> added;
        hr = data->pictureStore()->createFromImage(BlipPng, poster(size, background), picture.put());
        if (SUCCEEDED(hr))
            hr = all->InsertPicture(picture.get(), { place, size }, false, added.put());
        if (FAILED(hr))
            return hr;
        const auto shape = added.query<vynoldapi::Shape>();
        drawing::AbstractShape *core = getCoreShapeOfApiShape(shape.get());
        KVynOleCoreObject::embed(core, { QFileInfo(paths[i]).fileName(), film }, false);
        // Without a record the film stays on the slide with no click action, and that is no error.
        if (const auto click = ShapeAction(core, IKActionSettingsImpl::MouseClick).record(true))
            click->SetAction(RunVerb);
        out->push_back(shape);
    }
    return hr;
}
