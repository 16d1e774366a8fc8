#pragma once
#include <functional>

class AbstractModel;
class KPresentation;
struct IKActionSettingsImpl;
namespace drawing {
class AbstractShape;
}

/// What lies in a frame and looks as its presentation says for all of its kind, such as a table. Found by dynamic_cast of the copy.
class IArrivingContent {
public:
    /// From another presentation, within the caller's step.
    virtual void arrived() = 0;

protected:
    ~IArrivingContent() = default;
};

/// Gives the copy of a shape what a presentation keeps beside it: actions and links, also inside groups. What came from
/// another presentation gets fonts, links, tags and media of its new one. Both shapes lie on pages.
void completeCopy(const AbstractModel *source, AbstractModel *copy);
/// Is told of each such copy.
void setCopyWatcher(std::function<void(drawing::AbstractShape *source, drawing::AbstractShape *copy)> watcher);
/// Texts that say little of their looks go on looking as the source's presentation has them.
void keepPlainLooks(const AbstractModel *source, AbstractModel *copy);
/// The same for the texts of a design, which look in the target as they do in the source.
void keepPlainLooks(AbstractModel *page, KPresentation *source, KPresentation *target);
/// The source may be one of another presentation than the copy, which belongs to the target.
void copyActions(IKActionSettingsImpl *source, IKActionSettingsImpl *copy, KPresentation *target);
