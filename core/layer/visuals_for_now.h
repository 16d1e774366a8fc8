#pragma once

class AbstractContext;
class AbstractModel;

/// For measuring what may be anywhere in the document. What the active view gets of the model and its layer while this lives
/// goes with it, unless the view had that before: a change to thousands of slides would keep thousands of layouts.
class VisualsForNow {
public:
    explicit VisualsForNow(AbstractModel *model);
    ~VisualsForNow();
    VisualsForNow(const VisualsForNow &) = delete;
    VisualsForNow &operator=(const VisualsForNow &) = delete;

private:
    AbstractContext *m_context;
    AbstractModel *m_unseen = nullptr; ///< the uppermost layer that the view has nothing of
};
