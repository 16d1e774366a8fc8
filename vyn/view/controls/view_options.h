#pragma once

/// What panes show and do beside the slides; the same in all windows. The application keeps it in the user's settings.
struct ViewOptions {
    bool showGrid = false;
    bool showGuides = false;
    /// Shapes that lie on a guide move with it.
    bool shapesFollowGuides = true;
    bool smartGuides = true;

    static ViewOptions &get();
};
