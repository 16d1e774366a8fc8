#include "vyn/shell/application/document_info.h"

#include "core/app/application/application.h"
#include "core/app/window/main_window.h"
#include "core/drawing/image_cache.h"
#include "core/drawing/shape.h"
#include "core/layer/layer_control.h"
#include "core/layer/visual.h"
#include "core/paint/variant_image.h"
#include "core/runtime/log.h"
#include "core/runtime/services.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/application/presentation/presentations.h"
#include "vyn/model/document/presentation.h"
#include "vyn/model/document/presentation_collections.h"

#include <QElapsedTimer>

bool hasDocumentInfoChanged(const QVector<int> &before, const QVector<int> &now)
{
    constexpr int Rough = 8, Tolerance = 10;
    for (int i = 0; i < now.size(); ++i) {
        if (std::abs(now[i] - before.value(i)) > (i < Rough ? Tolerance : 0))
            return true;
    }
    return false;
}

static QVector<int> counts()
{
    int documents = 0, slides = 0, widgets = 0;
    while (KVPresentation *presentation = KVApplication::getInstance()->presentations()->presentationAt(documents)) {
        int count = 0;
        if (presentation->coreDocument())
            presentation->coreDocument()->slides()->getCount(&count);
        slides += count;
        ++documents;
    }
    for (KMainWindow *window : KApplication::instance()->getMainWindows())
        widgets += window->findChildren<QWidget *>().size();
    return { documents, slides, widgets, AbstractObject::s_class_type_counter, AbstractModel::s_class_type_counter, AbstractVisual::s_class_type_counter,
        AbstractLayerControl::s_class_type_counter, drawing::AbstractShape::s_class_type_counter, drawing::CacheImageData::s_class_type_counter,
        zpt::VariantImage::s_class_type_counter, zpt::NativeBitmap::s_class_type_counter };
}

void reportDocumentInfo()
{
    static const bool isWanted = KFpccord::getInstance()->getData(60, QStringLiteral("main_switch")).toBool();
    static QElapsedTimer last;
    static int reports = 0;
    static QVector<int> before;
    // Often at first, while people open their work.
    constexpr int Often = 5000, Seldom = 60000, First = 12;
    if (!isWanted || !KVApplication::getInstance() || (last.isValid() && last.elapsed() < (reports < First ? Often : Seldom)))
        return;
    last.start();
    ++reports;
    const QVector<int> now = counts();
    if (!hasDocumentInfoChanged(before, now))
        return;
    before = now;
    QStringList texts;
    for (const int count : now)
        texts.append(QString::number(count));
    KxLogger::writeOperation(KApplication::instance(), QLatin1String("docinfo: ") + texts.join(QLatin1Char('|')));
}
