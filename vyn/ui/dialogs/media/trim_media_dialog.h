/*
 * Declares the dialog for trimming a clip: the slider, the two time boxes and the buttons are its
 * members, and m_cut holds the cut beside them. The widget pointers have no initialisers, so the
 * constructor has to set them before another method reads them.
 */
#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/commands/media/playback.h"

class KMSecondEdit;
class KTrimMediaSlider;
class MediaScreen;
class QHBoxLayout;
class QLabel;
class QPushButton;

/// Cuts the ends off the selected video or sound.
class KxTrimMediaDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxTrimMediaDlg(QWidget *parent = nullptr);
    int dialogType() const override { return media::TrimDialog; }
    HRESULT dialogUpdate() override;
    void accept() override;

private:
    void addTime(QHBoxLayout *row, const QString &label, KMSecondEdit *box, int handle);
    void follow();
    void handleMoved(int handle);
    void showTimes();
    void playOrPause();
    void step(qint64 by);

    MediaScreen *m_screen;
    QLabel *m_name, *m_duration;
    KTrimMediaSlider *m_slider;
    KMSecondEdit *m_start, *m_end;
    QPushButton *m_play, *m_ok;
    MediaCut m_cut;
    bool m_knowsLength = false;
};
