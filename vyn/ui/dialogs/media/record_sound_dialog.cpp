// A sound from the microphone for the slide.
#include "core/app/dialog/shell_dialog.h"
#include "core/app/style/style.h"
#include "vyn/automation/shapes/media/sound_recorder.h"
#include "vyn/commands/insert/insert.h"
#include "vyn/ui/dialogs/dialogs.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <QLabel>
#include <QLineEdit>
#include <QPushButton>
#include <QRegularExpression>
#include <QStandardPaths>
#include <QStyle>
#include <QTimer>

namespace {

// Records into the file that the caller names in a RecordedSound, passed as user data, and puts
// the chosen name there on Insert. While m_clock is active a recording is under way; the button's
// text, recordOrStop() and accept() all go by it. Whether Insert is enabled tells if there is
// something to take.
class KxRecordSoundDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxRecordSoundDlg(QWidget *parent)
        : KxShellDialog(parent)
        , m_name(new QLineEdit(tr("Recorded Sound"), this))
        , m_record(new QPushButton(this))
        , m_state(new QLabel(this))
    {
        setWindowTitle(tr("Record Audio"));
        setWndClassName(this, "KxRecordSoundDlg");
        m_name->setMinimumWidth(int(KQIVStyle::dpiScaled(240)));
        m_state->setMinimumHeight(int(KQIVStyle::dpiScaled(34)));
        m_state->setWordWrap(true);
        auto *buttons = new QDialogButtonBox(QDialogButtonBox::Cancel, this);
        m_insert = buttons->addButton(tr("&Insert"), QDialogButtonBox::AcceptRole);
        m_insert->setEnabled(false);
        // Enter in the name field must not start a recording.
        m_record->setAutoDefault(false);
        auto *form = new QFormLayout(this);
        auto *label = new QLabel(tr("&Name"), this);
        label->setBuddy(m_name);
        form->addRow(label, m_name);
        form->addRow(m_record);
        form->addRow(m_state);
        form->addRow(buttons);
        m_clock.setInterval(200);
        connect(&m_clock, &QTimer::timeout, this, &KxRecordSoundDlg::follow);
        connect(m_record, &QPushButton::clicked, this, &KxRecordSoundDlg::recordOrStop);
        connect(buttons, &QDialogButtonBox::accepted, this, &KxRecordSoundDlg::accept);
        connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
        showButton();
        m_record->setFocus();
    }
    int dialogType() const override { return RecordSoundDialog; }
    // path() and accept() use the user data without a check, so the dialog refuses to open without
    // it.
    HRESULT dialogUpdate() override { return userData() ? S_OK : E_FAIL; }

    void accept() override
    {
        // Insert works during a recording too: that is stopped first, and if stop() fails it
        // disables the button, so the dialog stays open with the reason.
        if (m_clock.isActive())
            recordOrStop();
        if (!m_insert->isEnabled())
            return;
        auto *out = static_cast<RecordedSound *>(userData());
        // Slashes, backslashes and colons go, then the spaces at both ends: " a/b: c " becomes "ab
        // c". Nothing prevents an empty name here.
        out->name = m_name->text().remove(QRegularExpression(QStringLiteral("[/\\\\:]"))).trimmed();
        KxShellDialog::accept();
    }

private:
    QString path() const { return static_cast<RecordedSound *>(userData())->path; }
    void showButton()
    {
        m_record->setText(m_clock.isActive() ? tr("&Stop") : tr("&Record"));
        m_record->setIcon(m_clock.isActive() ? style()->standardIcon(QStyle::SP_MediaStop) : QIcon::fromTheme(QStringLiteral("media-record")));
    }
    void tellWhy(const QString &reason)
    {
        // A missing recording tool is told in place of the given reason, as it would explain the
        // failure better.
        const bool hasTool = !QStandardPaths::findExecutable(QStringLiteral("gst-launch-1.0")).isEmpty();
        m_state->setText(hasTool ? reason : tr("Recording needs the program “gst-launch-1.0” of the package “gstreamer1.0-tools”."));
    }
    void recordOrStop()
    {
        if (!m_clock.isActive() && !SoundRecorder::hasMicrophone()) {
            tellWhy(tr("Nothing was recorded. Check that a microphone is connected."));
        } else if (!m_clock.isActive()) {
            // Enabled from the start of the recording, not from its end, so that accept() can
            // finish it.
            m_insert->setEnabled(m_recorder.start(path()));
            if (m_insert->isEnabled())
                m_clock.start();
            else
                tellWhy(QString());
        } else {
            m_clock.stop();
            // Asked before stop(), while the recorder still runs. 2500 ms are shown as "2.5 s".
            const qint64 length = m_recorder.length();
            m_insert->setEnabled(m_recorder.stop());
            m_state->setText(m_insert->isEnabled() ? tr("Recorded: %1 s").arg(double(length) / 1000, 0, 'f', 1)
                                                   : tr("Nothing was recorded. Check that a microphone is connected."));
        }
        showButton();
    }
    // Runs five times a second while m_clock is active. If the recorder ended by itself, the clock
    // is still active, so recordOrStop() takes its stopping branch and settles the buttons and the
    // text.
    void follow()
    {
        if (m_recorder.isRunning())
            m_state->setText(tr("Recording: %1 s").arg(double(m_recorder.length()) / 1000, 0, 'f', 1));
        else
            recordOrStop();
    }

    SoundRecorder m_recorder;
    QTimer m_clock;
    QLineEdit *m_name;
    QPushButton *m_record, *m_insert;
    QLabel *m_state;
};

}

IShellDialogInit *makeRecordSoundDialog(QWidget *parent)
{
    return new KxRecordSoundDlg(parent);
}

#include "record_sound_dialog.moc"
