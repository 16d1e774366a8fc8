#pragma once
// The button that lies on thumbnails adds a slide in the way that people like best.
#include "core/app/command/command.h"

class KxVynTbAddSlideCommand : public KTriggerCommand {
    Q_OBJECT
    Q_PROPERTY(KCommand *refrenceCommand READ refrenceCommand WRITE setRefrenceCommand)
public:
    using KTriggerCommand::KTriggerCommand;
    /// What a click runs; at first as the settings say.
    KCommand *refrenceCommand() const { return m_reference; }
    void setRefrenceCommand(KCommand *command);
    void update() override;
    void onTriggered() override;

private:
    QPointer<KCommand> m_reference;
};

/// One of the ways. Choosing it adds a slide at once.
class KxVynTbSettingsItemCommand : public KTriggerCommand {
    Q_OBJECT
    Q_PROPERTY(int settingId MEMBER m_settingId)
    Q_PROPERTY(int settingValue MEMBER m_settingValue)
    Q_PROPERTY(KCommand *triggerCommand READ triggerCommand WRITE setTriggerCommand)
    Q_PROPERTY(KxVynTbAddSlideCommand *addSlideCommand READ addSlideCommand WRITE setAddSlideCommand)
    Q_PROPERTY(QIcon addSlideIcon READ addSlideIcon WRITE setAddSlideIcon)
public:
    using KTriggerCommand::KTriggerCommand;
    KCommand *triggerCommand() const { return m_trigger; }
    void setTriggerCommand(KCommand *command) { m_trigger = command; }
    KxVynTbAddSlideCommand *addSlideCommand() const { return m_addSlide; }
    void setAddSlideCommand(KxVynTbAddSlideCommand *command) { m_addSlide = command; }
    QIcon addSlideIcon() const { return m_addSlideIcon; }
    void setAddSlideIcon(const QIcon &icon) { m_addSlideIcon = icon; }
    void update() override;
    void onTriggered() override;

private:
    int m_settingId = 0; ///< place among the numbers of the settings
    int m_settingValue = 0;
    QPointer<KCommand> m_trigger;
    QPointer<KxVynTbAddSlideCommand> m_addSlide;
    QIcon m_addSlideIcon; ///< null: that of the command
};
