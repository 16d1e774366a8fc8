/*
 * Declares the two dialogs of the count-down, one for its defaults and one for the next run. Each
 * overrides accept to check its times before closing.
 */
#pragma once
#include "core/app/dialog/shell_dialog.h"
#include "vyn/commands/show/show.h"
#include "vyn/ui/show/count_down.h"

#include <optional>

class QCheckBox;

/// What every count-down starts from.
class kxVynCountDownGlobalSetWidget : public KxShellDialog {
    Q_OBJECT
public:
    explicit kxVynCountDownGlobalSetWidget(QWidget *parent = nullptr);
    int dialogType() const override { return CountDownSettingsDialog; }
    void accept() override;

private:
    // Empty until the constructor's body has made the column that the fields go into.
    std::optional<KxVynTimeFields> m_time, m_reminder;
    QCheckBox *m_always;
};

/// The time of the next count-down.
class kxVynCountDownSetWidget : public KxShellDialog {
    Q_OBJECT
public:
    explicit kxVynCountDownSetWidget(QWidget *parent = nullptr);
    int dialogType() const override { return CountDownStartDialog; }
    void accept() override;

private:
    std::optional<KxVynTimeFields> m_time;
    QCheckBox *m_prompt;
};
