#pragma once
#include "core/app/command/legacy_command.h"

/// A button for some kinds of shapes: "Svg", "Ink", "Sound", "Movie", "TextBox", "Graphic".
class KxVynContextCommand : public KxLegacyTriggerCommand {
    Q_OBJECT
    Q_PROPERTY(QString visibleInShapeTypes READ visibleInShapeTypes WRITE setVisibleInShapeTypes)
public:
    using KxLegacyTriggerCommand::KxLegacyTriggerCommand;
    QString visibleInShapeTypes() const { return m_types.join(QLatin1Char(',')); }
    void setVisibleInShapeTypes(const QString &types);
    void copyProperties(KCommand *target) override;
    void zavUpdate(IActionTarget *target) override;

private:
    QStringList m_types;
};

/// Waits for its window: before the first showing nobody sees the bars.
class KxVynToolbarGroupCommand : public KxToolbarGroupCommand {
public:
    using KxToolbarGroupCommand::KxToolbarGroupCommand;
    bool canUpdate() const override;
};

/// Opens while it has something to offer.
class KxVynListCommand : public KListCommand {
public:
    using KListCommand::KListCommand;
    void update() override;
};
