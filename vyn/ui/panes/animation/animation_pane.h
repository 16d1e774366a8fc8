#pragma once
#include "core/app/taskpane/task_pane.h"
#include "vyn/animation/model/animation_effect.h"

#include <QBasicTimer>

class KComboBox;
class KGalleryCommand;
class KLiteButton;
class KxLinkLabel;
class KxVynAnimationList;
class QCheckBox;
class QLabel;
class KEzuOperation;

class KxTpVynCustomAnimationCommand : public KxTaskPaneCommand {
    Q_OBJECT
public:
    using KxTaskPaneCommand::KxTaskPaneCommand;
    QWidget *createExtendedWidget(QWidget *parent) override;
    void update() override;
};

/// Shows one value and opens something else than a list.
class KxVynEffectPropertyComboBox;

/// The animations of the slide in front: their list, and what can be set of those that are selected. While it is open the
/// slide shows the marks of its animations.
class KxVynCustomAnimationTp : public QWidget {
    Q_OBJECT
public:
    KxVynCustomAnimationTp(KxMainWindow *window, QWidget *parent);
    ~KxVynCustomAnimationTp() override;

    /// Reads slide and selection again, as far as they changed.
    void refreshFromModel();

protected:
    bool event(QEvent *event) override;
    bool focusNextPrevChild(bool next) override;
    void keyPressEvent(QKeyEvent *event) override;
    void timerEvent(QTimerEvent *event) override;

private:
    void build();
    void connectControls();
    void updateEffectControls();
    void updatePropertyControl();
    void updateSpeedControl();
    void openInheritedMenu(const QPoint &at, bool ofMaster);
    void openProperty();
    void openMenu(const QRect &beside);
    void openEffectOptions(bool timing);
    /// One undo step for the selected effects, played afterwards when the user wants it.
    void change(const std::function<void(KEzuEffect &)> &change, bool plays = true);
    void changeOne(int id, const std::function<void(KEzuEffect &)> &change);
    void setStart(int start);
    KCommand *command(const char *name) const;
    void run(const char *command);

    KxMainWindow *const m_window;
    KGalleryCommand *m_effects, *m_property; ///< of the ribbon's kinds; null when they are missing
    KLiteButton *m_add, *m_remove, *m_play, *m_show;
    KxLinkLabel *m_selectionPane;
    QLabel *m_title, *m_startLabel, *m_propertyLabel, *m_speedLabel, *m_orderLabel;
    KComboBox *m_start, *m_speed;
    KxVynEffectPropertyComboBox *m_propertyBox;
    KLiteButton *m_up, *m_down;
    QCheckBox *m_preview;
    KxVynAnimationList *m_list;

    /// What the controls follow.
    struct State {
        std::shared_ptr<const KEzuOperation> timing {};
        std::vector<int> effects {};
        bool canChange = false, hasShapes = false, canAdd = false;
        bool operator==(const State &o) const
        {
            return timing == o.timing && effects == o.effects && canChange == o.canChange && hasShapes == o.hasShapes && canAdd == o.canAdd;
        }
    };
    State m_state;
    std::shared_ptr<const KEzuOperation> m_timing; ///< that the list shows
    QString m_names; ///< of what the list shows
    bool m_isPlaying = false;
    bool m_hidesTimes = false; ///< once the animations have played
    QBasicTimer m_following; ///< while the animations play
};
