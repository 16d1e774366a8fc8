/*
 * Turns resting on an entry into a preview and a click into a lasting change. Hovering restarts a
 * timer; when it runs out, show() prepares the entry and begins the preview, which comes back to
 * apply(). A click keeps that preview if it can, else it prepares and applies the entry in a step
 * of its own.
 */
#include "core/app/gallery/preview_gallery.h"

#include "core/app/application/application.h"
#include "core/app/gallery/preview.h"
#include "core/layer/format_guard.h"

KPreviewGalleryCommand::KPreviewGalleryCommand(QObject *host, QObject *parent)
    : KxGalleryCommand(host, parent)
    , m_preview(new KTransPreviewEx(this))
{
    m_delay.setSingleShot(true);
    m_delay.setInterval(Delay);
    connect(&m_delay, &QTimer::timeout, this, &KPreviewGalleryCommand::show);
    connect(m_preview, &KTransPreview::doPreview, this, [this](const QVariantList &arguments) { apply(arguments.value(0).toInt()); });
}

void KPreviewGalleryCommand::setPreviewedSource(KGalleryAbstractModel *model)
{
    setDataSource(model);
    connect(model, &KGalleryAbstractModel::indexHovered, this, &KPreviewGalleryCommand::hover);
}

void KPreviewGalleryCommand::apply(int item)
{
    // Named with its class, or the call would reach the override below, which calls apply() again.
    KxGalleryCommand::onIndexClicked(item);
}

bool KPreviewGalleryCommand::isInPreview() const
{
    return m_preview->isInPreview();
}

void KPreviewGalleryCommand::hover(int index)
{
    m_hovered = index;
    if (index < 0) {
        m_delay.stop();
        m_preview->endPreview(false);
    } else if (KTransPreview::isWanted()) {
        m_delay.start();
    }
}

void KPreviewGalleryCommand::show()
{
    m_preview->endPreview(false);
    if (m_hovered < 0 || !prepare(m_hovered))
        return;
    m_shown = m_hovered;
    m_preview->beginPreviewEx(step(), { m_hovered });
}

void KPreviewGalleryCommand::onIndexClicked(int index)
{
    m_delay.stop();
    // The preview lags behind the pointer: for 150 ms after moving from entry 3 to 4 it still
    // shows 3. A click on 4 then finds m_shown at 3 and must not keep it.
    if (m_preview->isInPreview() && m_shown == index && isPreviewWhole())
        return m_preview->endPreview(true);
    m_preview->endPreview(false);
    if (prepare(index))
        changeInStep(KxApplication::coreApplication(), step(), [&] { apply(index); });
}
