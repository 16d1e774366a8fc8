#pragma once
#include "core/app/command/legacy_command.h"

/// Zoom of the active view on the status bar.
class KStatusZoomSliderCommand : public KStatusItemCommand {
    Q_OBJECT
public:
    Q_INVOKABLE KStatusZoomSliderCommand(QObject *host, QObject *parent);
    QWidget *createPocketWidget(QWidget *parent) override;
    int zoom() const { return m_zoom; }
    void setZoom(int percent);

Q_SIGNALS:
    void zoomChanged(int percent);

protected Q_SLOTS:
    /// The user chose a zoom.
    virtual void onZoomChosen(int percent);

private:
    int m_zoom = 100;
};
