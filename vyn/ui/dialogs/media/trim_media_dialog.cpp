#include "vyn/ui/dialogs/media/trim_media_dialog.h"

#include "core/app/style/style.h"
#include "core/drawing/shape.h"
#include "vyn/application/application.h"
#include "vyn/application/presentation/presentation.h"
#include "vyn/ui/dialogs/media/trim_slider.h"

#include <QDialogButtonBox>
#include <QDoubleSpinBox>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QStyle>

using Slider = KTrimMediaSlider;

constexpr double kSecond = 1000;

/// "1:05.3"
static QString timeText(qint64 time)
{
    const qint64 tenths = (time + 50) / 100;
    return QStringLiteral("%1:%2.%3").arg(tenths / 600).arg(tenths / 10 % 60, 2, 10, QLatin1Char('0')).arg(tenths % 10);
}

KxTrimMediaDlg::KxTrimMediaDlg(QWidget *parent)
    : KxShellDialog(parent)
    , m_name(new QLabel(this))
    , m_duration(new QLabel(this))
    , m_slider(new KTrimMediaSlider(this))
    , m_play(new QPushButton(this))
    , m_times(new QWidget(this))
{
    setWndClassName(this, "KxTrimMediaDlg");
    auto *top = new QHBoxLayout;
    top->addWidget(m_name, 1);
    top->addWidget(m_duration);

    const auto addButton = [this](QPushButton *button, QStyle::StandardPixmap icon, const QString &name, auto slot) {
        button->setIcon(style()->standardIcon(icon));
        button->setToolTip(name);
        button->setAccessibleName(name);
        button->setAutoDefault(false);
        button->setFixedWidth(px(36));
        connect(button, &QPushButton::clicked, this, slot);
        return button;
    };
    constexpr qint64 Step = 100;
    auto *row = new QHBoxLayout(m_times);
    row->setContentsMargins(0, 0, 0, 0);
    m_start = addTime(tr("&Start Time"), Slider::Start);
    row->addStretch();
    row->addWidget(addButton(new QPushButton(this), QStyle::SP_MediaSeekBackward, tr("A moment back"), [this] { step(-Step); }));
    row->addWidget(addButton(m_play, QStyle::SP_MediaPlay, tr("Play"), &KxTrimMediaDlg::playOrPause));
    row->addWidget(addButton(new QPushButton(this), QStyle::SP_MediaSeekForward, tr("A moment on"), [this] { step(Step); }));
    row->addStretch();
    m_end = addTime(tr("&End Time"), Slider::End);

    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    m_ok = buttons->button(QDialogButtonBox::Ok);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxTrimMediaDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    connect(m_slider, &Slider::moved, this, &KxTrimMediaDlg::handleMoved);
    auto *column = new QVBoxLayout(this);
    column->addLayout(top);
    column->addWidget(m_slider);
    column->addWidget(m_times);
    column->addWidget(buttons);
}

KxTrimMediaDlg::~KxTrimMediaDlg() = default;

QDoubleSpinBox *KxTrimMediaDlg::addTime(const QString &text, int handle)
{
    auto *box = new QDoubleSpinBox(m_times);
    box->setDecimals(2);
    box->setSingleStep(0.1);
    box->setSuffix(tr(" s"));
    auto *label = new QLabel(text, m_times);
    label->setBuddy(box);
    auto *column = new QVBoxLayout;
    column->addWidget(label);
    column->addWidget(box);
    static_cast<QHBoxLayout *>(m_times->layout())->addLayout(column);
    connect(box, QOverload<double>::of(&QDoubleSpinBox::valueChanged), this, [this, handle](double value) {
        m_slider->setValue(Slider::Handle(handle), qRound64(value * kSecond));
        handleMoved(handle);
    });
    return box;
}

HRESULT KxTrimMediaDlg::dialogUpdate()
{
    const auto shapes = media::selected();
    if (shapes.size() != 1)
        return E_FAIL;
    m_onlyPlays = userData();
    const bool isVideo = media::isVideo(shapes.first());
    setWindowTitle(m_onlyPlays ? tr("Play") : isVideo ? tr("Trim Movie") : tr("Trim Sound"));
    m_name->setText(shapes.first()->getName());
    KVPresentation *presentation = KVApplication::getInstance()->activePresentation();
    zbase::tv_bstr folder;
    if (presentation)
        presentation->get_Path(folder.put());
    m_preview = previewMedium(shapes.first()->media(), folder.toQString(), this);
    if (!m_preview)
        return E_FAIL;
    QWidget *screen = m_preview->screen();
    screen->setMinimumSize(px(425), px(isVideo ? 260 : 0));
    screen->setVisible(isVideo);
    static_cast<QVBoxLayout *>(layout())->insertWidget(1, screen, 1);
    for (QDoubleSpinBox *box : { m_start, m_end })
        box->parentWidget()->layout();
    m_ok->setVisible(!m_onlyPlays);
    m_start->setEnabled(!m_onlyPlays && media::canChange());
    m_end->setEnabled(!m_onlyPlays && media::canChange());
    m_cut = media::cut();
    m_preview->changed = [this] { follow(); };
    follow();
    return S_OK;
}

void KxTrimMediaDlg::showEvent(QShowEvent *event)
{
    KxShellDialog::showEvent(event);
    if (m_onlyPlays && m_preview)
        m_preview->play();
}

/// The length is known a moment after the file was opened.
void KxTrimMediaDlg::follow()
{
    const qint64 length = m_preview->length();
    if (!m_knowsLength && length > 0) {
        m_knowsLength = true;
        m_slider->setLength(length);
        m_slider->setValue(Slider::End, length - qint64(m_cut.end));
        m_slider->setValue(Slider::Start, qint64(m_cut.start));
        m_slider->setValue(Slider::Current, qint64(m_cut.start));
        m_preview->seek(qint64(m_cut.start));
        showTimes();
    }
    m_ok->setEnabled(m_knowsLength);
    m_slider->setEnabled(m_knowsLength);
    if (m_knowsLength && m_preview->isPlaying()) {
        if (m_preview->position() >= m_slider->value(Slider::End))
            m_preview->pause();
        m_slider->setValue(Slider::Current, m_preview->position());
    }
    const bool plays = m_preview->isPlaying();
    m_play->setIcon(style()->standardIcon(plays ? QStyle::SP_MediaPause : QStyle::SP_MediaPlay));
    m_play->setToolTip(plays ? tr("Pause") : tr("Play"));
}

void KxTrimMediaDlg::showTimes()
{
    const qint64 start = m_slider->value(Slider::Start), end = m_slider->value(Slider::End);
    const QSignalBlocker quietStart(m_start), quietEnd(m_end);
    m_start->setRange(0, double(end - Slider::LeastLength) / kSecond);
    m_end->setRange(double(start + Slider::LeastLength) / kSecond, double(m_slider->length()) / kSecond);
    m_start->setValue(double(start) / kSecond);
    m_end->setValue(double(end) / kSecond);
    m_duration->setText(tr("Duration : ") + timeText(end - start));
}

void KxTrimMediaDlg::handleMoved(int handle)
{
    // While it only plays, both ends stay.
    if (m_onlyPlays && handle != Slider::Current) {
        m_slider->setValue(Slider::End, m_slider->length() - qint64(m_cut.end));
        m_slider->setValue(Slider::Start, qint64(m_cut.start));
        return;
    }
    m_preview->pause();
    m_preview->seek(m_slider->value(Slider::Handle(handle)));
    showTimes();
}

void KxTrimMediaDlg::playOrPause()
{
    if (m_preview->isPlaying())
        return m_preview->pause();
    constexpr qint64 AtEnd = 50;
    const bool isOver = m_slider->value(Slider::Current) + AtEnd >= m_slider->value(Slider::End);
    m_preview->seek(m_slider->value(isOver ? Slider::Start : Slider::Current));
    m_preview->play();
}

void KxTrimMediaDlg::step(qint64 by)
{
    m_slider->setValue(Slider::Current, m_slider->value(Slider::Current) + by);
    handleMoved(Slider::Current);
}

void KxTrimMediaDlg::accept()
{
    m_preview->pause();
    MediaCut cut = m_cut;
    cut.start = float(m_slider->value(Slider::Start));
    cut.end = float(m_slider->length() - m_slider->value(Slider::End));
    // Growing loud and fading must fit in what is left.
    const float room = float(m_slider->value(Slider::End) - m_slider->value(Slider::Start));
    if (cut.fadeIn + cut.fadeOut > room)
        cut.fadeIn = cut.fadeOut = room / 2;
    if (cut.start != m_cut.start || cut.end != m_cut.end)
        media::setCut(cut);
    KxShellDialog::accept();
}
