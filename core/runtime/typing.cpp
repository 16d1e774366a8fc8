/*
 * Keeps a list of the living TypingPlace objects and runs their end functions on request. The
 * constructor enters a place and the destructor takes it out, so endTyping can ask before each
 * call whether a place is still there. endTypingBefore holds the pressed object while that runs,
 * and isPressedIn climbs from it through its parents.
 */
#include "core/runtime/typing.h"

#include <QObject>
#include <QPointer>
#include <QScopedValueRollback>

#include <algorithm>
#include <vector>

static std::vector<const TypingPlace *> &places()
{
    static std::vector<const TypingPlace *> all;
    return all;
}

TypingPlace::TypingPlace(std::function<void()> end)
    : m_end(std::move(end))
{
    places().push_back(this);
}

TypingPlace::~TypingPlace()
{
    places().erase(std::remove(places().begin(), places().end(), this), places().end());
}

void endTyping()
{
    static bool isEnding = false;
    if (isEnding)
        return;
    const QScopedValueRollback<bool> ending(isEnding, true);
    const auto known = places(); // some may go while others end
    for (const TypingPlace *place : known) {
        if (!std::count(places().begin(), places().end(), place))
            continue;
        const std::function<void()> end = place->m_end; // or this one
        end();
    }
}

static QPointer<const QObject> s_pressed; // its window may go when people answer a question about what they typed

void endTypingBefore(const QObject *pressed)
{
    // Puts back the earlier value afterwards, so isPressedIn finds nothing once the press is dealt
    // with.
    const QScopedValueRollback<QPointer<const QObject>> now(s_pressed, pressed);
    endTyping();
}

bool isPressedIn(const QObject *area)
{
    const QObject *at = s_pressed;
    while (at && at != area)
        at = at->parent();
    return at;
}
