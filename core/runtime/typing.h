#pragma once
// What people type belongs to what they began it for.
#include <functional>

class QObject;

/// Where something can be half done: a field, a pane, a window beside a document. Lives as long as that does.
class TypingPlace {
public:
    /// end puts what stands there where it was begun, at once. Mostly there is nothing.
    explicit TypingPlace(std::function<void()> end);
    ~TypingPlace();
    TypingPlace(const TypingPlace &) = delete;
    TypingPlace &operator=(const TypingPlace &) = delete;

private:
    friend void endTyping();
    const std::function<void()> m_end;
};

/// For whoever is about to change what is selected, shown or in front. What ends runs commands, which ask for it again:
/// then nothing happens.
void endTyping();
/// The same before a button of the mouse goes down.
void endTypingBefore(const QObject *pressed);
/// Asked by places that end: the button goes down right there, as people go on with what they type.
bool isPressedIn(const QObject *area);
