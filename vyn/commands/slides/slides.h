#pragma once
// New, copied, hidden and deleted slides, and slides that look like their layout again.
#include "vyn/commands/dispatch/command_handler.h"

#include <functional>
#include <vector>

class QString;
struct IPresentation;
struct ISlide;
struct ISlideBase;
struct NamedText;

/// Brings new slides: on wherever slides are shown and may be changed.
class SlideMakingCommand : public CommandHandler {
public:
    explicit SlideMakingCommand(std::initializer_list<NamedCommand> commands)
        : CommandHandler(commands, NeedsChange)
    {
    }
    void tell(const CommandCall &call, ICommandItem &item) override;
};

/// The active view is one of slides, not of masters.
bool showsSlides();
/// The active view lists pages: what is done there happens to them, not to their shapes.
bool listsPages();
/// So many slides stand before what is inserted now: behind the selected ones, or at the mark between two.
int getNewSlideInsertPos();
/// Slides that came to the mark join its section; others belong to that of the slide before them. Within the caller's step,
/// and before they are selected.
void joinActiveSection(IPresentation *presentation, int position, int count);
/// A slide that just came would be hidden in a closed section.
void showSectionOf(ISlide *slide);
/// One undo step, in which `insert` makes slides at a position (0: before all); the first of them is shown then.
HRESULT insertBehindSelection(const NamedText &name, const std::function<HRESULT(IPresentation *, int position)> &insert);

/// Each of these slides, inside the caller's step. E_ABORT: people stopped it. See goOnChanging().
HRESULT changeEach(const std::vector<ISlide *> &slides, const std::function<void(ISlide *)> &change);

/// Asks first where they lie in a closed section. The slide behind them is shown then.
HRESULT deleteSelectedSlides(const CommandCall &call);

/// Argument of the command for new slides, together with a VySlideLayout: the slide gets this layout.
constexpr int NewSlideOfLayout = 0x10000;

/// A slide behind the selected ones, as one undo step; it is shown then. Null: the layout that suits there.
HRESULT insertNewSlide(ISlideBase *layout);
/// The same with a ready-made slide that came with the program, by its file's name.
void insertPresetSlide(const QString &name);
