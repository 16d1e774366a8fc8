#include "vyn/io/clipboard/unpacked_copy.h"

#include "core/base/filter_medium.h"
#include "core/base/stream.h"
#include "core/drawing/data_mgr.h"
#include "core/markup/filter_service.h"
#include "core/store/data_layer.h"
#include "vyn/io/filters/presentation_module.h"
#include "vyn/model/document/presentation_collections.h"
#include "vyn/model/slides/slide.h"

using zbase::tv_stdptr;

UnpackedCopy::UnpackedCopy()
{
    tv_stdptr<IKDataLayer> store;
    _zav_CreateDataLayer(store.put());
    KPresentation::create(store.get(), m_presentation.put());
    m_presentation->isPart = true;
}

UnpackedCopy::UnpackedCopy(const QByteArray &package, const CopiedLinks &links)
    : UnpackedCopy()
{
    read(package);
    places().set(links.folder);
    places().learn(links.known);
}

UnpackedCopy::UnpackedCopy(const QByteArray &package, const WholeLinks::Source &from)
    : UnpackedCopy()
{
    places().setOfStrangers(true);
    const WholeLinks links(m_presentation.get(), from);
    read(package);
    links.apply();
}

void UnpackedCopy::read(const QByteArray &package)
{
    tagFILTERMEDIUM medium;
    medium.kind = MediumStream;
    createStreamOnBytes(package, &medium.stream);
    const KFilterMediumGuardian guardian(medium);
    m_isRead = SUCCEEDED(readDocument(QStringLiteral("pptxrw"), &medium, static_cast<IPresentation *>(m_presentation.get())));
}

drawing::LinkFolder &UnpackedCopy::places() const
{
    tv_stdptr<IKDrawingDataMgr> data;
    m_presentation->getDrawingDataManager(data.put());
    return drawing::linkFolderOf(data->pictureStore());
}

UnpackedCopy::~UnpackedCopy() { m_presentation->terminate(); }

ISlide *UnpackedCopy::slide() const { return m_isRead ? m_presentation->slides()->item(0) : nullptr; }

QByteArray slidesForOthers(const QByteArray &package, const WholeLinks::Source &from)
{
    const UnpackedCopy copy(package, from);
    PageList slides;
    while (ISlide *slide = copy.get()->slides()->item(int(slides.size()))) {
        slide->setNotesPage(nullptr);
        slides.push_back(slide);
    }
    tv_stdptr<IStream> stream;
    const bool isWritten = copy.slide() && SUCCEEDED(_XCreateFastStreamSpecial(stream.put())) && SUCCEEDED(exportPages(stream.get(), copy.get(), slides));
    return isWritten ? readWholeStream(stream.get()) : QByteArray();
}
