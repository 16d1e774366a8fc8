#pragma once
// What people type and click before they can have seen what has just come up.
#include <functional>
#include <memory>

/// Keeps it from the windows while it lives, until people see what came up. Afterwards it comes as if it had waited in the
/// display's queue: in its order, and for the window that had the keys.
class EarlyInput {
public:
    enum Kind {
        Everything,
        Text ///< letters, and what follows them without a pause: other keys and clicks may answer at once
    };
    explicit EarlyInput(std::function<bool()> isSeen, Kind kind = Everything);
    ~EarlyInput();
    EarlyInput(const EarlyInput &) = delete;

private:
    class Keeper;
    std::unique_ptr<Keeper> m_keeper;
};
