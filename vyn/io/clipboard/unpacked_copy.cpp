#include "vyn/io/clipboard/unpacked_copy.h"

#include "core/base/filter_medium.h"
#include "core/base/stream.h"
#include "core/drawing/data_mgr.h"
#include "core/markup/filter_service.h"
#include "core/store/data_layer.h"

using zbase::tv_stdptr;

UnpackedCopy::UnpackedCopy(const QByteArray &package, const CopiedLinks &links)
{
    tv_stdptr<IKDataLayer> store;
    _zav_CreateDataLayer(store.put());
    KPresentation::create(store.get(), m_presentation.put());
    m_presentation->isPart = true;
    tagFILTERMEDIUM medium;
    medium.kind = MediumStream;
    createStreamOnBytes(package, &medium.stream);
    const KFilterMediumGuardian guardian(medium);
    m_isRead = SUCCEEDED(readDocument(QStringLiteral("pptxrw"), &medium, static_cast<IPresentation *>(m_presentation.get())));
    if (tv_stdptr<IKDrawingDataMgr> data; SUCCEEDED(m_presentation->getDrawingDataManager(data.put()))) {
        drawing::LinkFolder &places = drawing::linkFolderOf(data->pictureStore());
        places.set(links.folder);
        places.learn(links.known);
    }
}

UnpackedCopy::~UnpackedCopy() { m_presentation->terminate(); }

ISlide *UnpackedCopy::slide() const { return m_isRead ? m_presentation->slides()->item(0) : nullptr; }
