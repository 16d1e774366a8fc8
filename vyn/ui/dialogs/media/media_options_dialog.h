/*
 * One dialog class serves movies and sounds. The flag given to the constructor decides which
 * controls exist, and the two small subclasses fix that flag together with the dialog type.
 */
#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/commands/media/playback.h"

class QCheckBox;
class QLabel;
class QToolButton;

/// Everything that can be set of the selected video or sound in one place, and what it is.
class KxMediaOptionsDlg : public KxShellDialog {
    Q_OBJECT
public:
    KxMediaOptionsDlg(QWidget *parent, bool isVideo);
    HRESULT dialogUpdate() override;
    void accept() override;

private:
    QCheckBox *addCheck(const QString &text, bool KMovieInformation::*value);
    void chooseVolume();

    const bool m_isVideo;
    // Each box with the flag it stands for, as a pointer to member.
    std::vector<std::pair<QCheckBox *, bool KMovieInformation::*>> m_checks;
    QToolButton *m_volume;
    QLabel *m_time, *m_file;
    // The working copy: filled by dialogUpdate(), given to the document by accept().
    KMovieInformation m_playback;
};

class KxMovieOptionsDlg : public KxMediaOptionsDlg {
public:
    explicit KxMovieOptionsDlg(QWidget *parent = nullptr)
        : KxMediaOptionsDlg(parent, true)
    {
    }
    int dialogType() const override { return media::MovieDialog; }
};

class KxSoundOptionsDlg : public KxMediaOptionsDlg {
public:
    explicit KxSoundOptionsDlg(QWidget *parent = nullptr)
        : KxMediaOptionsDlg(parent, false)
    {
    }
    int dialogType() const override { return media::SoundDialog; }
};
