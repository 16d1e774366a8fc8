/*
 * Paints a bar of buttons and sliders that drives one IKMediaGraph, and formats its times and
 * errors. What people do runs from the child widgets through the connected lambdas to the graph;
 * the way back is refresh(), which asks the graph for its state and rewrites icons, slider, time
 * and error. Without a graph, Play emits wanted, while seeking, hovering and stepping emit
 * graphNeeded and go on if a listener has set one. A place chosen before the length is known waits
 * in m_sought. Values that the code itself writes into the sliders go in with signals blocked, or
 * showing a time would seek.
 */
#include "vyn/ui/media/media_controls.h"

#include "core/app/style/style.h"
#include "vyn/ui/media/media_slider.h"

#include <QFrame>
#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QStyle>
#include <QToolButton>
#include <QToolTip>

// Every division cuts and none rounds: 3723040 ms are 62 minutes, so the hours give "01:", then 62
// % 60 = 02, 3723 % 60 = 03 and 372304 % 100 = 04. Below sixty minutes the hours are left out, and
// negative times count as zero.
QString formatMediaTime(qint64 milliseconds)
{
    constexpr qint64 Hundredth = 10, Second = 1000, Sixty = 60, Hundred = 100;
    const qint64 time = qMax<qint64>(0, milliseconds), minutes = time / Second / Sixty;
    const auto two = [](qint64 number) { return QStringLiteral("%1").arg(number, 2, 10, QLatin1Char('0')); };
    const QString hours = minutes < Sixty ? QString() : two(minutes / Sixty) + QLatin1Char(':');
    return hours + two(minutes % Sixty) + QLatin1Char(':') + two(time / Second % Sixty) + QLatin1Char('.') + two(time / Hundredth % Hundred);
}

// A missing graph counts as NoError. The default case gives a null string, and refresh() tests for
// just that with isNull().
QString checkMediaGraphError(IKMediaGraph *graph)
{
    switch (graph ? graph->GetError() : IKMediaGraph::NoError) {
    case IKMediaGraph::NotMade: return MediaControls::tr("media control created failed!");
    case IKMediaGraph::NoDecoder: return MediaControls::tr("No support coder!");
    case IKMediaGraph::NoAudioDevice: return MediaControls::tr("Can not open the Audio device, please check your system Audio config in control pane!");
    default: return {};
    }
}

constexpr int WholeWay = 1000, Percent = 100;

// addButton() appends to m_row at once, so m_row has to be initialised before m_play, and the
// order of the calls is the order on the bar. That is why m_mute starts as null and is made only
// after the position, the steps and the time.
MediaControls::MediaControls(QWidget *parent)
    : QWidget(parent)
    , m_row(new QHBoxLayout(this))
    , m_play(addButton({}, {}))
    , m_mute(nullptr)
    , m_position(new KxVynMediaSlider(Qt::Horizontal, this, px(140)))
    , m_time(new QLabel(this))
    , m_volumePopup(new QFrame(this, Qt::ToolTip))
    , m_volume(new KxVynMediaSlider(Qt::Vertical, m_volumePopup, px(80)))
{
    setCursor(Qt::ArrowCursor);
    m_position->setRange(0, WholeWay);
    m_position->setAccessibleName(tr("Position"));
    m_volume->setRange(0, Percent);
    m_volume->setAccessibleName(tr("Volume"));
    m_volumePopup->setFrameShape(QFrame::StyledPanel);
    auto *column = new QVBoxLayout(m_volumePopup);
    column->setContentsMargins(px(4), px(4), px(4), px(4));
    column->addWidget(m_volume);
    // m_rest fires once, after the pointer has stayed on the mute button for 200 ms; m_stay
    // repeats every 500 ms while the popup is open, to see whether it may close.
    constexpr int Rest = 200, Stay = 500;
    m_rest.setSingleShot(true);
    m_rest.setInterval(Rest);
    m_stay.setInterval(Stay);
    connect(&m_rest, &QTimer::timeout, this, &MediaControls::showVolumePopup);
    connect(&m_stay, &QTimer::timeout, this, &MediaControls::leaveVolumePopup);
    m_row->setContentsMargins(px(4), px(2), px(8), px(2));
    m_row->setSpacing(px(4));
    m_row->addWidget(m_position);
    constexpr qint64 Short = 250, Long = 2000;
    for (const bool isBack : { true, false }) {
        QToolButton *button = addButton(style()->standardIcon(isBack ? QStyle::SP_MediaSeekBackward : QStyle::SP_MediaSeekForward),
                                        isBack ? tr("Move back 0.25 seconds") : tr("Move forward 0.25 seconds"));
        // Auto-repeat emits clicked while the button is still down, so each repeat moves 2000 ms;
        // the click of the release comes with the button up and moves 250 ms.
        button->setAutoRepeat(true);
        button->setAutoRepeatDelay(Rest);
        button->setAutoRepeatInterval(Rest);
        // Who holds it goes far, and ends with a short step.
        connect(button, &QToolButton::clicked, this, [=] { step((button->isDown() ? Long : Short) * (isBack ? -1 : 1)); });
    }
    // Digits differ in width; buttons stay where they are.
    m_time->setFixedWidth(m_time->fontMetrics().horizontalAdvance(QStringLiteral("00:00.00")) + px(2));
    m_row->addWidget(m_time);
    m_mute = addButton({}, {});
    m_mute->setCheckable(true);
    m_mute->installEventFilter(this);
    connect(m_play, &QToolButton::clicked, this, &MediaControls::playOrPause);
    // The value is stored before hasGraph() is called, because a listener may call setGraph() from
    // within that signal, and its refresh() already goes to the stored place. Without a graph or a
    // length it stays stored.
    connect(m_position, &QSlider::valueChanged, this, [this](int value) {
        m_sought = value;
        if (hasGraph())
            goToSought();
    });
    connect(m_position, &KxVynMediaSlider::mouseHover, this, [this](int value) {
        if (!hasGraph())
            return;
        const QPoint above(QCursor::pos().x(), m_position->mapToGlobal(QPoint(0, -px(40))).y());
        QToolTip::showText(above, formatMediaTime(timeAt(value)), m_position);
    });
    // Playback rests during a drag, or it would run on between two seeks. The flag tells the
    // release whether to resume.
    connect(m_position, &QSlider::sliderPressed, this, [this] {
        m_playedBefore = m_graph && m_graph->GetState() == IKMediaGraph::Playing;
        if (m_playedBefore)
            m_graph->Pause();
    });
    // Clears the flag for the next drag. In the second branch the seek during the drag may have
    // used up m_sought already, so it is set again for refresh() to seek after Pause().
    connect(m_position, &QSlider::sliderReleased, this, [this] {
        if (std::exchange(m_playedBefore, false) && m_graph) {
            m_graph->Resume();
        } else if (hasGraph()) {
            // What never played shows its picture there, too.
            m_graph->Pause();
            m_sought = m_position->value();
        }
        refresh();
    });
    // Zero counts as mute and leaves m_percent alone: dragged from 30 to 0, the slider returns to
    // 30 when the sound is switched on again.
    connect(m_volume, &QSlider::valueChanged, this, [this](int percent) {
        m_mute->setChecked(!percent);
        if (percent)
            m_percent = percent;
        applyVolume();
    });
    // One drag is one choice.
    connect(m_volume, &QSlider::sliderReleased, this, [this] { Q_EMIT volumeChosen(m_percent, m_mute->isChecked()); });
    connect(m_mute, &QToolButton::clicked, this, [this](bool isMuted) {
        setVolume(m_percent, isMuted);
        Q_EMIT volumeChosen(m_percent, isMuted);
    });
    for (QToolButton *button : { m_play, m_mute })
        connect(button, &QToolButton::clicked, m_volumePopup, &QWidget::hide);
    setVolume(Percent / 2, false);
    refresh();
}

QToolButton *MediaControls::addButton(const QIcon &icon, const QString &tip)
{
    auto *button = new QToolButton(this);
    button->setIcon(icon);
    button->setToolTip(tip);
    button->setAutoRaise(true);
    button->setFocusPolicy(Qt::NoFocus);
    m_row->addWidget(button);
    return button;
}

bool MediaControls::isVolumePopupVisible() const { return m_volumePopup->isVisible(); }

// The size is settled first, because the place depends on it: centred over the mute button, with
// the popup's lower edge at the button's top.
void MediaControls::showVolumePopup()
{
    m_volumePopup->adjustSize();
    const QPoint above = m_mute->mapToGlobal(QPoint(m_mute->width() / 2, 0));
    m_volumePopup->move(above - QPoint(m_volumePopup->width() / 2, m_volumePopup->height()));
    m_volumePopup->show();
    m_stay.start();
}

// Runs at each tick of m_stay. A held slider keeps the popup open even if the drag has left it.
void MediaControls::leaveVolumePopup()
{
    const QRect button(m_mute->mapToGlobal(QPoint()), m_mute->size());
    if (m_volume->isSliderDown() || button.contains(QCursor::pos()) || m_volumePopup->geometry().contains(QCursor::pos()))
        return;
    m_volumePopup->hide();
    m_stay.stop();
}

// Leaving the button before m_rest has run out cancels the popup. The event itself is passed on,
// so the button still reacts to it.
bool MediaControls::eventFilter(QObject *watched, QEvent *event)
{
    if (watched == m_mute && event->type() == QEvent::Enter && m_mute->isEnabled())
        m_rest.start();
    else if (watched == m_mute && event->type() == QEvent::Leave)
        m_rest.stop();
    return QWidget::eventFilter(watched, event);
}

// The popup is a window of its own and has to be hidden separately; a pending m_rest would
// otherwise open it for a bar that is gone.
void MediaControls::hideEvent(QHideEvent *event)
{
    m_rest.stop();
    m_volumePopup->hide();
    QWidget::hideEvent(event);
}

void MediaControls::paintEvent(QPaintEvent *)
{
    // A pen one pixel wide is centred on its line, so half a pixel of inset keeps the frame inside
    // the widget.
    constexpr double Corner = 3, Half = 0.5;
    QPainter painter(this);
    painter.setRenderHint(QPainter::Antialiasing);
    painter.setPen(palette().color(QPalette::Mid));
    painter.setBrush(palette().window());
    painter.drawRoundedRect(QRectF(rect()).adjusted(Half, Half, -Half, -Half), Corner, Corner);
}

// Listeners answer by calling setGraph() during the signal, which is why m_graph is read again
// afterwards. False means that nobody supplied one.
bool MediaControls::hasGraph()
{
    if (!m_graph)
        Q_EMIT graphNeeded();
    return m_graph != nullptr;
}

qint64 MediaControls::timeAt(int value) const
{
    // Multiplies before dividing to keep the precision: value 300 of 10000 ms is 10000 * 300 /
    // 1000 = 3000.
    return m_graph ? m_graph->GetDuration() * value / WholeWay : 0;
}

// The exchange empties m_sought, so a place is sought once; otherwise each refresh() would pull
// the medium back to it.
void MediaControls::goToSought()
{
    if (m_graph && m_graph->GetDuration() > 0 && m_sought >= 0)
        m_graph->SetPosition(timeAt(std::exchange(m_sought, -1)));
}

void MediaControls::step(qint64 by)
{
    if (!hasGraph())
        return;
    // From 100 ms, a step of -250 ends at 0. The upper bound applies only once the length is
    // known.
    const qint64 length = m_graph->GetDuration(), target = qMax<qint64>(0, m_graph->GetPosition() + by);
    m_graph->Pause();
    m_graph->SetPosition(length > 0 ? qMin(target, length) : target);
    refresh();
}

// A waiting place survives only if there was no graph before, since it was chosen for the one that
// now arrives. With a graph replaced or taken away it is dropped.
void MediaControls::setGraph(IKMediaGraph *graph)
{
    if (m_graph)
        m_sought = -1;
    m_graph = graph;
    applyVolume();
    refresh();
}

// Does nothing while somebody drags the volume, so that no update pulls the slider away. When
// muted, the slider shows 0 but m_percent keeps the level.
void MediaControls::setVolume(int percent, bool isMuted)
{
    if (m_volume->isSliderDown())
        return;
    const QSignalBlocker quiet(m_volume);
    m_percent = percent;
    m_volume->setValue(isMuted ? 0 : percent);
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
    // Starts from the graph's own settings, so that only these two fields change, and writes
    // nothing when both are equal already.
    MediaSettings settings = m_graph->GetSettings();
    if (settings.volume == m_percent && settings.isMuted == isMuted)
        return;
    settings.volume = m_percent;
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
    // Has to come before the position is read, so that slider and time show the place just sought.
    goToSought();
    const qint64 length = m_graph ? m_graph->GetDuration() : 0, position = m_graph ? m_graph->GetPosition() : 0;
    // The slider isn't moved under a dragging hand. 2500 of 10000 ms gives 250; without a length
    // it shows the waiting place, or 0.
    if (!m_position->isSliderDown()) {
        const QSignalBlocker quiet(m_position);
        m_position->setValue(length > 0 ? int(position * WholeWay / length) : qMax(0, m_sought));
    }
    const QString problem = checkMediaGraphError(m_graph.get());
    m_position->setEnabled(problem.isNull()); // also before there is a graph: who looks for a place makes it
    m_time->setText(problem.isNull() ? formatMediaTime(position) : QStringLiteral("!"));
    m_time->setToolTip(problem);
    // refresh() runs again and again, so the message pops up only when it differs from the last
    // one.
    if (problem != m_problem && !problem.isNull() && isVisible())
        QToolTip::showText(m_play->mapToGlobal(QPoint(0, m_play->height())), problem, this);
    m_problem = problem;
}
