#include "vyn/automation/shapes/media/web_page.h"

#include "core/api/enums.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/fill.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape.h"
#include "core/drawing/web_page_medium.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QImage>

HRESULT insertWebPage(KVPresentation *presentation, ISlideBase *page, const QUrl &address, const QImage &picture, vynoldapi::Shape **out)
{
    constexpr double Share = 0.8;
    VynShapeTree *tree = page->getShapeTree();
    const bool isNotesPage = bool(zbase::queryInterface<INotesPage>(page));
    const QSizeF slide = (isNotesPage ? getNotesPageSize(page->getPresentation()) : getSlideSizeF(page->getPresentation())) / TwipsPerPoint;
    const QSizeF size = QSizeF(picture.isNull() ? QSize(16, 9) : picture.size()).scaled(slide * Share, Qt::KeepAspectRatio);
    zbase::tv_stdptr<vynoldapi::Shapes> shapes;
    HRESULT result = createShapes(static_cast<vynoldapi::_Presentation *>(presentation), tree, shapes.put());
    if (SUCCEEDED(result))
        result = shapes->AddMediaObject(zbase::tv_bstr(linkToWebPage(address)).get(), oldapi::zavTrue, oldapi::zavFalse,
            float(slide.width() - size.width()) / 2, float(slide.height() - size.height()) / 2, float(size.width()), float(size.height()), out);
    zbase::tv_stdptr<IKDrawingDataMgr> data;
    zbase::tv_stdptr<IKBlipAtom> atom;
    if (SUCCEEDED(result) && !picture.isNull() && SUCCEEDED(tree->GetDrawingDataMgr(data.put()))
        && SUCCEEDED(data->pictureStore()->createFromImage(BlipPng, picture, atom.put())))
        getCoreShapeOfApiShape(*out)->setPicture(drawing::pictureFill(data.get(), atom.get()));
    return result;
}
