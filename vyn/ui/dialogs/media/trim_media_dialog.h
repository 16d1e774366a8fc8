#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/automation/shapes/media/media_preview.h"
#include "vyn/commands/media/playback.h"

class KTrimMediaSlider;
class QDoubleSpinBox;
class QLabel;
class QPushButton;

/// Cuts the ends off the selected video or sound. Its user data say that it only plays.
class KxTrimMediaDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxTrimMediaDlg(QWidget *parent = nullptr);
    ~KxTrimMediaDlg() override;
    int dialogType() const override { return media::TrimDialog; }
    HRESULT dialogUpdate() override;
    void accept() override;

protected:
    void showEvent(QShowEvent *event) override;

private:
    QDoubleSpinBox *addTime(const QString &label, int handle);
    void follow();
    void handleMoved(int handle);
    void showTimes();
    void playOrPause();
    void step(qint64 by);

    std::unique_ptr<IMediaPreview> m_preview;
    QLabel *m_name, *m_duration;
    KTrimMediaSlider *m_slider;
    QDoubleSpinBox *m_start, *m_end;
    QPushButton *m_play, *m_ok;
    QWidget *m_times;
    MediaCut m_cut;
    bool m_knowsLength = false;
    bool m_onlyPlays = false;
};
