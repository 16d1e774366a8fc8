#pragma once
// Pictures that hold more than anybody sees of them, and shapes that become pictures.
#include "core/base/byte_source.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/effect.h"
#include "core/drawing/fill.h"
#include "core/drawing/theme_agent.h"

#include <QRectF>

#include <functional>

class FormatItem;

namespace drawing {

class AbstractShape;

/// Where the document keeps its pictures; of shapes and of what lies behind them. Null outside of a document.
IKPictureStore *pictureStoreOf(const AbstractShape *shape);

/// The whole picture as a fill; a vector one with pixels for programs that can't draw it. Null when it can't be read.
Fill pictureFill(IKDrawingDataMgr *pictures, IKBlipAtom *picture);

/// Points.
QSizeF naturalSizeOf(const Fill &picture);
/// The picture keeps its form and covers a room of that form: what reaches over it is cut off.
void cropToCover(Fill &picture, const QSizeF &room);
/// The usual cut of a picture that shall fill the item.
void fitInto(FormatItem &item, Fill &picture);
/// Cells are wide: what would lose much there, such as a sign, stays whole in the middle.
void fitIntoCell(Fill &picture, const QSizeF &room);
/// A photo that covers a room and loses the same at opposite sides, as one tile in the middle, and back: some programs know no
/// other cuts of backgrounds. Other fills stay.
Fill asMiddleTile(Fill picture, const QSizeF &room);
Fill fromMiddleTile(Fill tile, const QSizeF &room);
/// Tiles show the whole picture, other fills cover the room.
void setTiled(Fill &picture, bool tiled, const QSizeF &room);

/// For another picture in the frame of an old one: whole, undistorted and about the same centre. One that is exactly as high
/// or as wide keeps its own size. All in one unit.
QRectF placeInFrame(const QRectF &frame, const QSizeF &natural);
/// As placeInFrame, but a shape that still lies where it was fitted in has all the room that the picture before had: photos
/// that are exchanged again and again don't shrink. The shape keeps its room in mind, also in files.
QRectF placeInRoom(AbstractShape *shape, const QRectF &frame, const QSizeF &natural);

/// The shape shows another picture, with the colours and light of the old one. Answers its new place, as placeInRoom; but
/// one that was cropped, or lies in a place of its layout, keeps its frame. A new picture of the same proportions keeps the
/// crop, too; others fill the frame. The picture that stands for a film takes the film's place and crop.
QRectF exchangePicture(AbstractShape *shape, const Fill &picture, const QRectF &frame, const QSizeF &natural);

/// The picture of the shape, or the one that fills it, when it has several frames that follow each other; else null.
zpt::VariantImage movingPicture(const AbstractShape *shape);

/// What was cropped from it can't be deleted, as it moves or stands for a film.
bool keepsCropped(const AbstractShape *shape);

struct PictureDiet {
    double dpi = 0; ///< at most so many pixels for each inch of the shape; 0: all stay
    bool deletesCropped = false; ///< nobody can get back what was cropped away
    bool packs = false; ///< stores all in the format that takes least room
    QSizeF page {}; ///< EMU: as large as backgrounds are shown
};

/// The picture of a shape on its way to less room. Photos lose what nobody sees, pictures with clear parts lose nothing, and
/// those that move stay as they are.
class SmallerPicture {
public:
    /// Asks nothing of the picture yet: it may have to be read. The shape may be without one.
    SmallerPicture(AbstractShape *shape, const PictureDiet &diet);
    /// Of a part of the shape, such as a cell of a table. room: EMU.
    SmallerPicture(AbstractShape *host, const Fill &picture, const QSizeF &room, const PictureDiet &diet, std::function<void(const Fill &)> change);
    /// The long part, on any thread.
    void make();
    /// As part of the caller's transaction. A picture that can't get smaller stays.
    HRESULT use() const;

private:
    AbstractShape *m_shape;
    Fill m_fill;
    std::function<void(const Fill &)> m_change;
    PictureDiet m_diet;
    BlipAtomPtr m_picture;
    RelativeRectangle m_crop, m_cut; ///< what is cropped, and what of that goes
    QSizeF m_pixels; ///< wanted of the whole picture; empty: all
    QSizeF m_drawn; ///< the same for a drawing that becomes pixels
    Effects m_effects;
    SchemeColorInterpreter m_colors;
    BlipType m_type = BlipUnknown;
    zbase::ByteSourcePtr m_made;
};

}

/// The picture has more pixels than the shape shows, by default on a good screen.
bool _CanDecreaseDPI(IKBlipAtom *picture, drawing::AbstractShape *shape, double dpi = 220);
/// The same for the picture that the shape has.
bool _CanPicDecreResolution(drawing::AbstractShape *shape, double dpi);
