/*
 * Cuts off the begin and the end of the selected movie or sound. The slider holds the places of
 * start, end and playback; the time boxes, the step buttons and the slider itself all lead to
 * handleMoved(), which moves the graph and refreshes the boxes. follow() goes the other way, from
 * the playing graph to the slider. Since the end is stored as a distance from the medium's end,
 * nothing can be set until follow() has learned the length, and the document changes only in
 * accept().
 */
#include "vyn/ui/dialogs/media/trim_media_dialog.h"

#include "core/app/dialog/message_box.h"
#include "core/app/style/style.h"
#include "core/base/strings.h"
#include "core/drawing/shape.h"
#include "vyn/application/application.h"
#include "vyn/application/media/media_graphs.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/ui/dialogs/media/media_screen.h"
#include "vyn/ui/dialogs/media/second_edit.h"
#include "vyn/ui/dialogs/media/trim_slider.h"

#include <QDialogButtonBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QStyle>

using Slider = KTrimMediaSlider;

KxTrimMediaDlg::KxTrimMediaDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_screen(new MediaScreen(this))
    , m_name(new QLabel(this))
    , m_duration(new QLabel(this))
    , m_slider(new KTrimMediaSlider(this))
    , m_play(new QPushButton(this))
{
    setWndClassName(this, "KxTrimMediaDlg");
    auto *top = new QHBoxLayout;
    top->addWidget(m_name, 1);
    top->addWidget(m_duration);
    m_name->setTextFormat(Qt::PlainText);

    const auto addButton = [this](QPushButton *button, QStyle::StandardPixmap icon, const QString &name, auto slot) {
        button->setIcon(style()->standardIcon(icon));
        button->setToolTip(name);
        button->setAutoDefault(false);
        button->setFixedWidth(px(36));
        connect(button, &QPushButton::clicked, this, slot);
        return button;
    };
    auto *row = new QHBoxLayout;
    m_start = new KMSecondEdit(this);
    m_end = new KMSecondEdit(this);
    addTime(row, tr("&Start Time"), m_start, Slider::Start);
    row->addStretch();
    row->addWidget(addButton(new QPushButton(this), QStyle::SP_MediaSeekBackward, tr("A moment back"), [this] { step(-Slider::Step); }));
    row->addWidget(addButton(m_play, QStyle::SP_MediaPlay, tr("Play"), &KxTrimMediaDlg::playOrPause));
    row->addWidget(addButton(new QPushButton(this), QStyle::SP_MediaSeekForward, tr("A moment on"), [this] { step(Slider::Step); }));
    row->addStretch();
    addTime(row, tr("&End Time"), m_end, Slider::End);

    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    m_ok = buttons->button(QDialogButtonBox::Ok);
    m_ok->setEnabled(false); // without the length, all that was cut off would come back
    connect(buttons, &QDialogButtonBox::accepted, this, &KxTrimMediaDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(m_slider, &Slider::moved, this, &KxTrimMediaDlg::handleMoved);
    connect(m_screen, &MediaScreen::changed, this, &KxTrimMediaDlg::follow);
    auto *column = new QVBoxLayout(this);
    column->addLayout(top);
    column->addWidget(m_screen, 1);
    column->addWidget(m_slider);
    column->addLayout(row);
    column->addWidget(buttons);
}

void KxTrimMediaDlg::addTime(QHBoxLayout *row, const QString &text, KMSecondEdit *box, int handle)
{
    auto *label = new QLabel(text, this);
    label->setBuddy(box);
    box->setMinimumWidth(fontMetrics().horizontalAdvance(QStringLiteral("00:00:00.00")) + px(28));
    auto *column = new QVBoxLayout;
    column->addWidget(label);
    column->addWidget(box);
    row->addLayout(column);
    // updateValue comes from the user alone, so the setValue() calls in showTimes() don't lead
    // back here.
    connect(box, &KMSecondEdit::updateValue, this, [this, box, handle] {
        m_slider->setValue(Slider::Handle(handle), box->value());
        handleMoved(handle);
    });
}

HRESULT KxTrimMediaDlg::dialogUpdate()
{
    const auto shapes = media::selected();
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    if (shapes.size() != 1 || !presentation)
        return E_FAIL;
    const bool isVideo = media::isVideo(shapes.first());
    setWindowTitle(isVideo ? tr("Trim Movie") : tr("Trim Sound"));
    const QString name = shapes.first()->getName();
    m_name->setText(m_name->fontMetrics().elidedText(name, Qt::ElideMiddle, px(280)));
    m_name->setToolTip(name);
    m_screen->setMinimumSize(px(425), px(isVideo ? 260 : 0));
    m_screen->setVisible(isVideo);
    m_start->setEnabled(media::canChange());
    m_end->setEnabled(media::canChange());
    // Kept as it was at opening: follow() places the handles by it, showTimes() compares with it,
    // and accept() takes the fades from it.
    m_cut = media::cut();
    presentation->media().release(shapes.first()); // heard once is enough
    zbase::tv_bstr folder;
    presentation->get_Path(folder.put());
    if (!m_screen->open(shapes.first(), folder.toQString()))
        return E_FAIL;
    // Sets up the buttons at once, and the handles too if the length is already known, without
    // waiting for a signal.
    follow();
    return S_OK;
}

/// The length is known a moment after the file was opened.
void KxTrimMediaDlg::follow()
{
    IKMediaGraph *graph = m_screen->graph();
    const qint64 length = graph ? graph->GetDuration() : 0;
    // Once only, or later signals would throw the user's handles back to the stored cut.
    if (!m_knowsLength && length > 0) {
        m_knowsLength = true;
        m_slider->setLength(length);
        // The cut at the end counts backwards: with a length of 60000 and 5000 cut off, the handle
        // stands at 55000.
        m_slider->setValue(Slider::End, length - qint64(m_cut.end));
        m_slider->setValue(Slider::Current, qint64(m_cut.start));
        // Start is set last, after Current, for the same reason as in handleMoved(): the step
        // buttons move the handle that was set last.
        m_slider->setValue(Slider::Start, qint64(m_cut.start));
        showTimes();
    }
    m_slider->setEnabled(m_knowsLength);
    const bool plays = m_screen->isPlaying();
    if (m_knowsLength && plays) {
        // What is cut off can be looked at, too.
        const qint64 end = m_slider->value(Slider::End);
        // Pauses only when playback crosses the end: the slider still holds the place of the
        // previous signal, so this has to come before Current is updated. Playback that began
        // behind the end goes on.
        if (graph->GetPosition() >= end && m_slider->value(Slider::Current) < end)
            graph->Pause();
        m_slider->setValue(Slider::Current, graph->GetPosition());
    }
    m_play->setIcon(style()->standardIcon(plays ? QStyle::SP_MediaPause : QStyle::SP_MediaPlay));
    m_play->setToolTip(plays ? tr("Pause") : tr("Play"));
}

void KxTrimMediaDlg::showTimes()
{
    const int start = int(m_slider->value(Slider::Start)), end = int(m_slider->value(Slider::End));
    // The ranges come before the values, because setValue() ignores a value outside the range.
    // Each leaves LeastLength between start and end: the start can't go higher than the end less
    // that length.
    m_start->setRange(0, end - int(Slider::LeastLength));
    m_end->setRange(start + int(Slider::LeastLength), int(m_slider->length()));
    m_start->setValue(start);
    m_end->setValue(end);
    m_duration->setText(tr("Duration : ") + formatTrimTime(end - start));
    // OK needs a real difference from the stored cut. The stored floats are rounded to whole
    // milliseconds first, or a fraction would look like a change.
    m_ok->setEnabled(m_knowsLength && (qRound(m_cut.start) != start || m_slider->length() - qRound(m_cut.end) != end));
}

void KxTrimMediaDlg::handleMoved(int handle)
{
    const auto moved = Slider::Handle(handle);
    // Read back from the slider, so that graph and boxes follow the place it really holds and not
    // the one asked for.
    const qint64 place = m_slider->value(moved);
    if (IKMediaGraph *graph = m_screen->graph()) {
        graph->Pause();
        graph->SetPosition(place);
    }
    // The picture is the one there, but the handle stays the one that the buttons move.
    m_slider->setValue(Slider::Current, place);
    m_slider->setValue(moved, place);
    showTimes();
}

void KxTrimMediaDlg::playOrPause()
{
    IKMediaGraph *graph = m_screen->graph();
    if (!graph)
        return;
    if (m_screen->isPlaying()) {
        graph->Pause();
        return;
    }
    // Milliseconds of tolerance, as playback rarely stops exactly on the handle.
    constexpr qint64 AtEnd = 50;
    const qint64 now = m_slider->value(Slider::Current);
    // With the end at 55000, playback paused at 54960 begins again at the start handle, while
    // 30000 goes on from there. The same holds close to the end of the whole medium.
    const bool isOver = qAbs(now - m_slider->value(Slider::End)) <= AtEnd || now + AtEnd >= m_slider->length();
    graph->SetPosition(m_slider->value(isOver ? Slider::Start : Slider::Current));
    graph->Resume();
}

/// Of the handle that was moved last.
void KxTrimMediaDlg::step(qint64 by)
{
    const Slider::Handle handle = m_slider->activeHandle();
    // Works for whichever handle is active; handleMoved() then pauses the graph and shows the
    // picture there.
    m_slider->setValue(handle, m_slider->value(handle) + by);
    handleMoved(handle);
}

void KxTrimMediaDlg::accept()
{
    if (IKMediaGraph *graph = m_screen->graph())
        graph->Pause();
    // A copy, so the fades are kept and m_cut still holds the old cut if the check below fails.
    MediaCut cut = m_cut;
    cut.start = float(m_slider->value(Slider::Start));
    // Back from a place to a distance: a handle at 55000 of 60000 gives 5000.
    cut.end = float(m_slider->length() - m_slider->value(Slider::End));
    // Growing loud and fading must fit in what is left.
    if (cut.fadeIn + cut.fadeOut > float(m_slider->value(Slider::End) - m_slider->value(Slider::Start))) {
        zMessageBox(this, tr("Trim time less than fade time."), {}, BoxWarning);
        return;
    }
    media::setCut(cut);
    KxShellDialog::accept();
}
