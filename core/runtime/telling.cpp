#include "core/runtime/telling.h"

#include <QObject>

#include <utility>
#include <vector>

static int s_telling = 0, s_last = 0;
static std::vector<std::function<void()>> s_waiting;

namespace {

/// Goes once its own event loop has come back to work, not in that of a dialog which the same work shows.
struct EndOfWork : QObject {
    ~EndOfWork() override { actAfterTelling(); }
};

}

Telling::Telling()
    : m_outer(std::exchange(s_telling, ++s_last))
{
}

Telling::~Telling()
{
    s_telling = m_outer;
    if (!s_telling && !s_waiting.empty())
        (new EndOfWork)->deleteLater();
}

int currentTelling() { return s_telling; }

bool waitsForTelling(std::function<void()> act)
{
    if (!s_telling)
        return false;
    s_waiting.push_back(std::move(act));
    return true;
}

void actAfterTelling()
{
    if (s_telling)
        return;
    for (const auto &act : std::exchange(s_waiting, {}))
        act();
}
