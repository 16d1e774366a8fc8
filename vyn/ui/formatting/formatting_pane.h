#pragma once
#include "core/app/taskpane/format_pane.h"
#include "vyn/commands/charts/charts.h"

class QPushButton;

class KxVynFormatCommand : public KxTpFormatCommand {
    Q_OBJECT
public:
    using KxTpFormatCommand::KxTpFormatCommand;
    QWidget *createExtendedWidget(QWidget *parent) override;
};

/// The pane that formats what is selected, and the slide's background when nothing is.
class KxVynTpFormatting : public KxFormattingTp {
    Q_OBJECT
public:
    KxVynTpFormatting(KxTpFormatCommand *command, QWidget *parent);

    bool taskpaneUpdate(IUnknown *environment, IUnknown *object) override;
    bool _refreshFormatTypes() override;
    bool _updateUi() override;
    KxFormatOption *_createOption(FormatOptionType type) override;
    HRESULT QueryContent(const GUID &id, FormatPropertyType type, KxFormatGroupContent **out) override;
    /// The selection at this moment, with the part of a text that is selected.
    FormatTargetPtr target(FormatOptionType option, bool forChange) override;

public Q_SLOTS:
    void onBtnApplyAllClicked();
    void onBtnResetBackground();

protected:
    void showEvent(QShowEvent *event) override;

private:
    void showChartOptions();
    void buildPages();
    void buildBackgroundButtons();
    QPushButton *m_reset = nullptr;
    chart::PartRef m_element;
    bool m_isOpened = false; ///< and not filled since
};
