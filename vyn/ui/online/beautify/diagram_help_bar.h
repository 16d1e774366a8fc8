#pragma once
#include "core/app/command/command.h"
#include "core/app/popup/quick_help.h"

class KxMainWindow;
struct IBeautifyDiagramFilter;

/// Floats beside a designed unit, with tools for its kind. They come from add-ons.
class KxDiagramQuickHelpBarContainer : public KxQuickHelpBarContainer {
    Q_OBJECT
public:
    /// The command lists the tools; its property "type" names the kind, as modelTypeOf does.
    KxDiagramQuickHelpBarContainer(KCommand *command, QWidget *window);
    /// A unit needs no selection.
    bool needHidding(IKShapeRange *) override;
    void updateHelpBar() override;

protected:
    void showEvent(QShowEvent *event) override;
    void hideEvent(QHideEvent *event) override;

private:
    /// Each tool in the bar hears it, if it has a slot of that name.
    void tellTools(const char *slot);

    const QString m_type;
};

/// Reads the bars of the add-on for designs into a new window.
void createDiagramBars(KxMainWindow *window);
/// The unit of the slide in front; null without a slide.
IBeautifyDiagramFilter *activeDiagramFilter();
