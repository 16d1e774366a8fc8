#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "core/base/ptr.h"

class QButtonGroup;
class QCheckBox;
class QComboBox;
class QLabel;
class KColorCombobox;
class QSpinBox;
namespace vynoldapi {
struct SlideShowSettings;
struct _Presentation;
}

/// How the show of a presentation runs: for whom, which slides, and who turns them.
class KxSetupShowDlg : public KxShellDialog {
    Q_OBJECT
public:
    static constexpr int Id = 32773;
    explicit KxSetupShowDlg(QWidget *parent);
    ~KxSetupShowDlg() override;
    int dialogType() const override { return Id; }
    /// objParam: the presentation.
    HRESULT dialogUpdate() override;
    /// What the user chose becomes one step.
    void accept() override;

private:
    void read();
    void readDisplays();
    void readPen();
    /// Visitors of a kiosk neither draw nor turn slides, and the show never ends.
    void followType(int type);
    /// Only what differs; false when nothing does.
    bool write();
    bool eventFilter(QObject *watched, QEvent *event) override;

    zbase::tv_stdptr<vynoldapi::_Presentation> m_presentation;
    zbase::tv_stdptr<vynoldapi::SlideShowSettings> m_settings;
    QButtonGroup *m_type, *m_range, *m_advance;
    QCheckBox *m_loops, *m_animations;
    QSpinBox *m_first, *m_last;
    QComboBox *m_shows, *m_display;
    QCheckBox *m_presenter;
    KColorCombobox *m_pen;
    QLabel *m_untimed; ///< tells why a kiosk would stand still
    bool m_isPenChosen = false;
    int m_firstSlide = 0, m_lastSlide = 0; ///< their numbers; 0 without slides
};
