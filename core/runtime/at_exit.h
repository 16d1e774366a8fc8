#pragma once
#include <functional>

/// Frees what must go before the toolkit does, such as cached fonts and cursors. The main function holds one such object.
class KAtExit {
public:
    KAtExit() = default;
    ~KAtExit() { runAll(); }
    KAtExit(const KAtExit &) = delete;

    /// The last one registered runs first.
    static void registerBeforeExit(std::function<void()> function);
    static void runAll();
};
