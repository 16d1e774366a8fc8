/*
 * Shows and changes the playback options of the one selected movie or sound. The constructor ties
 * each check box to a flag of KMovieInformation, dialogUpdate() fills the working copy m_playback
 * and the boxes from the selection, and chooseVolume() changes volume and mute in that copy.
 * Nothing reaches the document before accept(), which reads the boxes and hands the whole copy
 * over as one change, so Cancel needs no undoing.
 */
#include "vyn/ui/dialogs/media/media_options_dialog.h"

#include "core/app/style/style.h"
#include "core/app/widgets/widgets.h"
#include "core/base/files.h"
#include "core/base/link_address.h"
#include "core/drawing/link_folder.h"
#include "core/drawing/shape.h"
#include "vyn/ui/dialogs/media/second_edit.h"
#include "vyn/ui/media/volume_popup.h"

#include <QDialogButtonBox>
#include <QDir>
#include <QFormLayout>
#include <QGroupBox>
#include <QLabel>
#include <QToolButton>

/// Whole names of folders go first, behind the uppermost one.
static QString shortPath(const QString &path, const QFontMetrics &metrics, int width)
{
    QStringList names = path.split(QDir::separator());
    const auto isWide = [&] { return metrics.horizontalAdvance(names.join(QDir::separator())) > width; };
    // Done before a folder is removed, so that the dots already stand for what goes:
    // "/home/ann/music/loud/a.mp3" shrinks to "/.../music/loud/a.mp3" at worst one name at a time
    // down to "/.../a.mp3".
    if (names.size() > 2 && isWide())
        names[1] = QStringLiteral("...");
    while (names.size() > 3 && isWide())
        names.removeAt(2);
    // When even the last name is too wide, letters in the middle go, which keeps the extension
    // readable.
    return metrics.elidedText(names.join(QDir::separator()), Qt::ElideMiddle, width);
}

KxMediaOptionsDlg::KxMediaOptionsDlg(QWidget *parent, bool isVideo)
    : KxShellDialog(parent)
    , m_isVideo(isVideo)
    , m_volume(new QToolButton(this))
    , m_time(new QLabel(this))
    , m_file(new QLabel(this))
{
    setWindowTitle(isVideo ? tr("Movie Options") : tr("Sound Options"));
    setWndClassName(this, isVideo ? "KxMovieOptionsDlg" : "KxSoundOptionsDlg");
    auto *column = new QVBoxLayout(this);
    const auto addGroup = [&](const QString &name) {
        auto *group = new QGroupBox(name, this);
        column->addWidget(group);
        return new QFormLayout(group);
    };
    QFormLayout *play = addGroup(tr("Play options"));
    play->addRow(addCheck(tr("&Loop until stopped"), &KMovieInformation::loops));
    if (isVideo)
        play->addRow(addCheck(tr("&Rewind movie after playing"), &KMovieInformation::rewinds));
    else
        play->addRow(addCheck(tr("&Hide icon on play"), &KMovieInformation::isHidden));
    m_volume->setObjectName(QStringLiteral("btnVolume"));
    m_volume->setIcon(style()->standardIcon(QStyle::SP_MediaVolume));
    connect(m_volume, &QToolButton::clicked, this, &KxMediaOptionsDlg::chooseVolume);
    play->addRow(tr("Sound &volume:"), m_volume);
    if (isVideo)
        addGroup(tr("Display options"))->addRow(addCheck(tr("&Zoom to full screen"), &KMovieInformation::fillsScreen));
    QFormLayout *about = addGroup(tr("Information"));
    about->addRow(tr("Total Playing Time:"), m_time);
    about->addRow(tr("File:"), m_file);
    // A file name that looks like markup must be shown as it is.
    m_file->setTextFormat(Qt::PlainText);
    auto *buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel, this);
    connect(buttons, &QDialogButtonBox::accepted, this, &KxMediaOptionsDlg::accept);
    connect(buttons, &QDialogButtonBox::rejected, this, &QDialog::reject);
    column->addWidget(buttons);
}

QCheckBox *KxMediaOptionsDlg::addCheck(const QString &text, bool KMovieInformation::*value)
{
    auto *box = new KCheckBox(text, this);
    // dialogUpdate() and accept() both walk this list, so a new option needs no more than one
    // addCheck() in the constructor.
    m_checks.emplace_back(box, value);
    return box;
}

HRESULT KxMediaOptionsDlg::dialogUpdate()
{
    const auto shapes = media::selected();
    // The dialog has its check boxes for one kind already, so a selection of the other kind, or of
    // several shapes, can't be shown.
    if (shapes.size() != 1 || media::isVideo(shapes.first()) != m_isVideo)
        return E_FAIL;
    m_playback = media::playback();
    for (const auto &check : m_checks) {
        check.first->setChecked(m_playback.*check.second);
        // Music behind all slides is heard and never seen.
        check.first->setEnabled(m_isVideo || !media::isBackgroundMusic());
    }
    constexpr qint64 Second = 1000;
    // Rounded to the nearest second, as textOf() would add hundredths otherwise: 61499 becomes
    // 61000 and "01:01", 61500 becomes 62000 and "01:02".
    m_time->setText(KMSecondEdit::textOf((media::length() + Second / 2) / Second * Second));
    IKExObjAtom *medium = shapes.first()->media();
    // A medium without a link shows its stored name below; a link that isn't exact is shown as it
    // is written.
    const QString link = drawing::linkOfMedium(medium), path = isExactLink(link) ? pathOfLink(link) : link;
    const QString file = QDir::toNativeSeparators(link.isEmpty() ? medium->text(MediaName) : path);
    m_file->setText(shortPath(file, m_file->fontMetrics(), px(370)));
    m_file->setToolTip(file);
    return S_OK;
}

void KxMediaOptionsDlg::chooseVolume()
{
    constexpr double Percent = 100;
    // The popup counts in percent and m_playback in fractions: 0.5 goes in as 50 and comes back as
    // 0.5.
    KxVolumeRedressDlg popup(this, qRound(m_playback.volume * Percent), m_playback.isMuted ? Qt::Checked : Qt::Unchecked);
    if (!popup.exec(m_volume->mapToGlobal(QPoint(0, m_volume->height()))))
        return;
    m_playback.volume = popup.volume() / Percent;
    m_playback.isMuted = popup.mute() == Qt::Checked;
}

void KxMediaOptionsDlg::accept()
{
    for (const auto &check : m_checks)
        m_playback.*check.second = check.first->isChecked();
    // Where changes aren't allowed, OK just closes. Otherwise the whole structure is replaced,
    // including values without a control here, which are as dialogUpdate() read them.
    if (media::canChange())
        media::change(media::OptionsStep, [this](KMovieInformation &playback) { playback = m_playback; });
    KxShellDialog::accept();
}
