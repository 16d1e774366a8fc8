#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/commands/insert/insert.h"

class QButtonGroup;
class QCheckBox;
class QComboBox;
class QLineEdit;

/// What one of the two actions does: goes somewhere, starts a program or macro, plays a sound.
class KActionPage : public QWidget {
    Q_OBJECT
public:
    explicit KActionPage(IPresentation *presentation, QWidget *parent = nullptr);
    void read(vynoldapi::ActionSetting *setting);
    HRESULT write(vynoldapi::ActionSetting *setting);
    /// Says what is missing; true when nothing is.
    bool check();

private:
    enum Kind { Nothing, GoesTo, RunsProgram, RunsMacro };
    void refresh();
    void fillTargets(const LinkValue &link);
    void askForTarget(int index);
    void askForSound(int index);

    IPresentation *m_presentation;
    QButtonGroup *m_kind;
    QComboBox *m_target, *m_macro, *m_sound;
    QLineEdit *m_program;
    QCheckBox *m_returns, *m_plays, *m_highlights;
    LinkValue m_link; ///< chosen
    QString m_soundFile;
    int m_lastTarget = 0;
};

class KxVynActionSettingsDlg : public KxShellDialog {
    Q_OBJECT
public:
    explicit KxVynActionSettingsDlg(QWidget *parent = nullptr);
    int dialogType() const override { return ActionSettingsDialog; }
    void dialogObjParamChanged() override;
    void accept() override;

private:
    zbase::tv_stdptr<vynoldapi::ActionSettings> m_settings;
    QTabWidget *m_tabs;
};
