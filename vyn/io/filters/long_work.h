#pragma once
// Work that people wait for, while the window paints and nobody changes anything. Escape stops it; after a moment a box with
// progress and Cancel comes by itself. No undo step may be open, so it comes before the change that it is for.
#include "core/base/types.h"

#include <QElapsedTimer>
#include <QStringList>

#include <functional>
#include <memory>
#include <utility>

/// Several threads make the parts, of plain data. S_OK: all are made, S_FALSE: people stopped it.
HRESULT makeParts(const QString &title, int count, const std::function<void(int part)> &make);
/// The same for what comes by itself, such as a server's answer. Nobody waits for it any more when people stop it.
HRESULT waitFor(const QString &title, const std::function<bool()> &isThere);
/// What another thread finds out, of plain data that it holds itself: when people stop it, nobody waits for its end. path: as inBackground.
HRESULT findOut(const QString &title, std::function<void()> find, const QString &path = {});
/// For files that people chose: S_OK once their folders answer, S_FALSE when people gave up. Then the disk may be asked.
HRESULT reach(const QStringList &paths);

/// For work that only the window's thread can do. Call breathe() where it can be interrupted: the window paints, and after a
/// moment the box with Cancel comes.
class LongTurn {
public:
    LongTurn(const QString &title, std::function<void()> cancel);
    ~LongTurn();
    LongTurn(const LongTurn &) = delete;
    void breathe();

private:
    struct Box;
    std::unique_ptr<Box> m_box; ///< once it takes long
    const QString m_title;
    const std::function<void()> m_cancel;
    QElapsedTimer m_time;
    qint64 m_next = 0; ///< milliseconds
};

/// Scripts wait in their place: while one of these lives, makeParts, findOut and reach run no events.
struct WithoutEvents {
    WithoutEvents();
    ~WithoutEvents();
    WithoutEvents(const WithoutEvents &) = delete;
};

/// What is below all of them. progress: parts done and all parts; none when nobody can tell.
void waitWithBox(const QString &title, const std::function<bool()> &isThere, const std::function<void()> &cancel,
    const std::function<std::pair<int, int>()> &progress = {});
bool isAnybodyWaiting();
/// Neither a script nor anybody else waits in its place.
bool mayRunEvents();
