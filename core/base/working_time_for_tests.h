#pragma once
#include <ctime>

/// Time that this process has worked: limits on it hold on busy machines, too.
class WorkingTime {
public:
    double milliseconds() const { return double(std::clock() - m_start) * 1000 / CLOCKS_PER_SEC; }

private:
    const std::clock_t m_start = std::clock();
};
