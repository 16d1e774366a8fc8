/*
 * Commands that make their own status bar widgets and carry the zoom between slider and program. A
 * zoom from the program goes through setZoom() to the sliders; one that the user picks comes back
 * to onZoomChosen(), which triggers the command.
 */
#include "core/app/ribbon/status_commands.h"

#include "core/app/ribbon/status_bar.h"

KStatusZoomSliderCommand::KStatusZoomSliderCommand(QObject *host, QObject *parent)
    : KStatusItemCommand(host, parent)
{
}

QWidget *KStatusZoomSliderCommand::createPocketWidget(QWidget *parent)
{
    auto *slider = new KZoomSlider(parent);
    slider->setDefaultCommand(this);
    slider->prepareTooltips(tr("Zoom"), tr("Zoom In"), tr("Zoom Out"), tr("Zoom"));
    // zoomChanged tells of later changes alone, so a new slider needs the present value first.
    slider->updateValue(m_zoom);
    connect(slider, &KZoomSlider::valueChanged, this, &KStatusZoomSliderCommand::onZoomChosen);
    connect(this, &KStatusZoomSliderCommand::zoomChanged, slider, &KZoomSlider::updateValue);
    return slider;
}

void KStatusZoomSliderCommand::setZoom(int percent)
{
    if (percent == m_zoom)
        return;
    m_zoom = percent;
    Q_EMIT zoomChanged(percent);
}

void KStatusZoomSliderCommand::onZoomChosen(int percent)
{
    // Stored before trigger(), so that whoever handles it reads the new value from zoom().
    m_zoom = percent;
    trigger();
}

QWidget *KStatusItemCommand::createPocketWidget(QWidget *parent)
{
    auto *label = new KStatusBarLabel(parent);
    label->setDefaultCommand(this);
    return label;
}
