#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/api/interfaces/links.h"
#include "vyn/commands/insert/insert.h"

class QButtonGroup;
class QCheckBox;
class QComboBox;
class QLineEdit;
namespace drawing {
class AbstractShape;
}

/// What one of the two actions does: goes somewhere, starts a program, a macro or the object itself, plays a sound.
class KActionPage : public QWidget {
    Q_OBJECT
public:
    /// when: "click" or "over", for the names of its controls. shape: null for texts.
    KActionPage(const QString &when, IPresentation *presentation, drawing::AbstractShape *shape);
    void read(vynoldapi::ActionSetting *setting);
    HRESULT write(vynoldapi::ActionSetting *setting);
    bool isEmpty() const;
    QString address() const; ///< of what it opens, outside of the presentation
    bool hasNewAddress() const { return address() != m_addressBefore; }
    void goNowhere();

private:
    enum Kind { Nothing, GoesTo, RunsProgram, RunsMacro, StartsObject };
    /// What is filled in for a choice; null for none.
    QWidget *fieldOf(int kind) const;
    void refresh();
    /// name: of the place that was just picked.
    void fillTargets(const LinkValue &link, const QString &name = {});
    void askForTarget(int index);
    void askForSound(int index);
    void readSound(vynoldapi::ActionSetting *setting);
    HRESULT writeSound(vynoldapi::ActionSetting *setting);

    IPresentation *m_presentation;
    QButtonGroup *m_kind;
    QComboBox *m_target, *m_macro, *m_object, *m_sound;
    QLineEdit *m_program;
    QCheckBox *m_plays, *m_highlights;
    LinkValue m_link; ///< chosen
    QString m_addressBefore, m_runBefore; ///< m_runBefore: the program or macro, as it stood in its field
    int m_objectAction; ///< what starting the object is called in files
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
    bool m_hasShownOver = false; ///< its tab
};
