#include "vyn/automation/shapes/media/web_page.h"

#include "core/api/enums.h"
#include "core/base/strings.h"
#include "core/base/units.h"
#include "core/drawing/data_mgr.h"
#include "core/drawing/fill.h"
#include "core/drawing/picture_tools.h"
#include "core/drawing/shape.h"
#include "core/drawing/web_page_medium.h"
#include "core/layer/document_rights.h"
#include "core/store/trans_guard.h"
#include "vyn/api/framework/api_call.h"
#include "vyn/api/interfaces/shapes.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/automation/shapes/shape_objects.h"
#include "vyn/model/shapes/shape_tree.h"
#include "vyn/model/slides/notes_page.h"
#include "vyn/view/panes/pane_lookups.h"

#include <QImage>
#include <QJsonDocument>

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

using drawing::AbstractShape;

bool isWebPage(const AbstractShape *shape) { return shape->hasMedia() && !webPageOf(shape->media()).isEmpty(); }

// ---- What pages keep ----

static const QString kProperties = QStringLiteral("WEBEXTENSION");

static QJsonObject propertiesOf(AbstractShape *shape)
{
    zbase::tv_stdptr<IKTags> tags;
    const bool hasTags = shape && SUCCEEDED(shape->GetTags(tags.put(), false)) && tags;
    return hasTags ? QJsonDocument::fromJson(tags->value(kProperties).toUtf8()).object() : QJsonObject();
}

KVynWebExtension::KVynWebExtension(AbstractShape *shape)
    : m_shape(shape)
{
}

HRESULT KVynWebExtension::change(const std::function<HRESULT()> &make)
{
    auto *presentation = dynamic_cast<KVPresentation *>(documentOf(m_shape.get()));
    if (!presentation || !presentation->coreDocument() || !mayDo(presentation, RightEdit))
        return E_ACCESSDENIED;
    KPresentationUndo &undo = presentation->undo();
    const bool goesOn = m_serial && undo.newestSerial() == m_serial;
    HRESULT hr = E_FAIL;
    {
        KTransToolGuard step(&undo, "Web Page", goesOn ? CommitMerge : CommitStep);
        hr = make();
        step.done = SUCCEEDED(hr);
    }
    m_serial = SUCCEEDED(hr) ? undo.newestSerial() : m_serial;
    return hr;
}

QJsonValue KVynWebExtension::GetProperty(const QString &name) const { return propertiesOf(m_shape.get()).value(name); }

HRESULT KVynWebExtension::SetProperty(const QString &name, const QJsonValue &value)
{
    constexpr int Largest = 1 << 20; // bytes, of all together: presentations are sent around
    QJsonObject all = propertiesOf(m_shape.get());
    if (all.value(name) == value)
        return S_FALSE;
    all.insert(name, value);
    const QByteArray text = QJsonDocument(all).toJson(QJsonDocument::Compact);
    if (text.size() > Largest)
        return E_OUTOFMEMORY;
    return change([&] {
        zbase::tv_stdptr<IKTags> tags;
        const HRESULT hr = m_shape->GetTags(tags.put(), true);
        return SUCCEEDED(hr) ? tags->setValue(kProperties, QString::fromUtf8(text)) : hr;
    });
}

void KVynWebExtension::setSnapshotImage(const QImage &picture)
{
    zbase::tv_stdptr<IKDrawingDataMgr> data;
    zbase::tv_stdptr<IKBlipAtom> atom;
    IKDrawingCanvas *canvas = m_serial && !picture.isNull() ? m_shape->GetCanvas() : nullptr;
    if (!canvas || FAILED(canvas->GetDrawingDataMgr(data.put())) || FAILED(data->pictureStore()->createFromImage(BlipPng, picture, atom.put())))
        return;
    change([&] {
        m_shape->setPicture(drawing::pictureFill(data.get(), atom.get()));
        return S_OK;
    });
}

QHash<QString, KxWebViewContainer::Method> KVynWebExtension::methods()
{
    const auto nameIn = [](const QJsonObject &call) { return call.value(QLatin1String("name")).toString(); };
    return { { QStringLiteral("getProperty"), [=](const QJsonObject &call) { return GetProperty(nameIn(call)); } },
        { QStringLiteral("setProperty"), [=](const QJsonObject &call) { return SUCCEEDED(SetProperty(nameIn(call), call.value(QLatin1String("value")))); } } };
}
