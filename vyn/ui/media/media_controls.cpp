#include "vyn/ui/media/media_controls.h"

#include "core/app/style/style.h"

#include <QHBoxLayout>
#include <QLabel>
#include <QMouseEvent>
#include <QSlider>
#include <QStyle>
#include <QToolButton>
#include <QWheelEvent>

QString formatMediaTime(qint64 milliseconds)
{
    constexpr qint64 Second = 1000, Minute = 60;
    const qint64 seconds = qMax<qint64>(0, milliseconds) / Second;
    return QStringLiteral("%1:%2").arg(seconds / Minute, 2, 10, QLatin1Char('0')).arg(seconds % Minute, 2, 10, QLatin1Char('0'));
}

QString checkMediaGraphError(IKMediaGraph *graph)
{
    switch (graph ? graph->GetError() : IKMediaGraph::NoError) {
    case IKMediaGraph::NotMade: return MediaControls::tr("This file can't be played.");
    case IKMediaGraph::NoDecoder: return MediaControls::tr("No decoder for this kind of file is installed.");
    case IKMediaGraph::NoAudioDevice: return MediaControls::tr("No loudspeaker was found.");
    default: return {};
    }
}

/// Sliders jump to where they are pressed.
class JumpingSlider final : public QSlider {
public:
    JumpingSlider(QWidget *parent, int width)
        : QSlider(Qt::Horizontal, parent)
    {
        setFocusPolicy(Qt::NoFocus);
        setFixedWidth(width);
    }

private:
    void mousePressEvent(QMouseEvent *event) override
    {
        if (event->button() == Qt::LeftButton)
            setValue(QStyle::sliderValueFromPosition(minimum(), maximum(), event->pos().x(), width()));
        QSlider::mousePressEvent(event);
    }
    void wheelEvent(QWheelEvent *event) override { event->ignore(); }
};

constexpr int WholeWay = 1000, Percent = 100;

MediaControls::MediaControls(QWidget *parent)
    : QWidget(parent)
    , m_play(new QToolButton(this))
    , m_mute(new QToolButton(this))
    , m_position(new JumpingSlider(this, px(140)))
    , m_volume(new JumpingSlider(this, px(60)))
    , m_time(new QLabel(this))
{
    setAutoFillBackground(true);
    setCursor(Qt::ArrowCursor);
    m_position->setRange(0, WholeWay);
    m_position->setAccessibleName(tr("Position"));
    m_volume->setRange(0, Percent);
    m_volume->setAccessibleName(tr("Volume"));
    m_volume->setToolTip(tr("Volume"));
    for (QToolButton *button : { m_play, m_mute }) {
        button->setAutoRaise(true);
        button->setFocusPolicy(Qt::NoFocus);
    }
    m_mute->setCheckable(true);
    auto *row = new QHBoxLayout(this);
    row->setContentsMargins(px(4), px(2), px(8), px(2));
    row->setSpacing(px(4));
    for (QWidget *widget : std::initializer_list<QWidget *> { m_play, m_position, m_time, m_mute, m_volume })
        row->addWidget(widget);
    connect(m_play, &QToolButton::clicked, this, &MediaControls::playOrPause);
    connect(m_position, &QSlider::valueChanged, this, [this](int value) {
        if (m_graph && m_graph->GetDuration() > 0)
            m_graph->SetPosition(m_graph->GetDuration() * value / WholeWay);
    });
    connect(m_volume, &QSlider::valueChanged, this, &MediaControls::applyVolume);
    // One drag is one choice.
    connect(m_volume, &QSlider::sliderReleased, this, [this] { Q_EMIT volumeChosen(m_volume->value(), m_mute->isChecked()); });
    connect(m_mute, &QToolButton::clicked, this, [this] {
        applyVolume();
        Q_EMIT volumeChosen(m_volume->value(), m_mute->isChecked());
    });
    setVolume(Percent / 2, false);
    refresh();
}

void MediaControls::setGraph(IKMediaGraph *graph)
{
    m_graph = graph;
    refresh();
}

void MediaControls::setVolume(int percent, bool isMuted)
{
    if (m_volume->isSliderDown())
        return;
    const QSignalBlocker quiet(m_volume);
    m_volume->setValue(percent);
    m_mute->setChecked(isMuted);
    applyVolume();
}

void MediaControls::applyVolume()
{
    const bool isMuted = m_mute->isChecked();
    m_mute->setIcon(style()->standardIcon(isMuted ? QStyle::SP_MediaVolumeMuted : QStyle::SP_MediaVolume));
    m_mute->setToolTip(isMuted ? tr("Sound On") : tr("Mute"));
    if (!m_graph)
        return;
    MediaSettings settings = m_graph->GetSettings();
    if (settings.volume == m_volume->value() && settings.isMuted == isMuted)
        return;
    settings.volume = m_volume->value();
    settings.isMuted = isMuted;
    m_graph->SetSettings(settings);
}

void MediaControls::playOrPause()
{
    if (!m_graph)
        Q_EMIT wanted();
    else if (m_graph->GetState() == IKMediaGraph::Playing)
        m_graph->Pause();
    else
        m_graph->Resume();
    refresh();
}

void MediaControls::refresh()
{
    const bool plays = m_graph && m_graph->GetState() == IKMediaGraph::Playing;
    m_play->setIcon(style()->standardIcon(plays ? QStyle::SP_MediaPause : QStyle::SP_MediaPlay));
    m_play->setToolTip(plays ? tr("Pause") : tr("Play"));
    const qint64 length = m_graph ? m_graph->GetDuration() : 0, position = m_graph ? m_graph->GetPosition() : 0;
    m_position->setEnabled(length > 0);
    if (!m_position->isSliderDown()) {
        const QSignalBlocker quiet(m_position);
        m_position->setValue(length > 0 ? int(position * WholeWay / length) : 0);
    }
    const QString problem = checkMediaGraphError(m_graph.get());
    m_time->setText(problem.isNull() ? formatMediaTime(position) : QStringLiteral("!"));
    m_time->setToolTip(problem);
}
