#pragma once
#include "core/base/types.h"

#include <QDeadlineTimer>
#include <QJsonValue>
#include <QLocalSocket>

class QImage;

/// A presentation that is open in another running copy of the program. Whatever that copy does, nobody waits longer than a
/// second for all of its answers.
class OtherCopy {
public:
    /// Looks only where somebody else holds the file.
    explicit OtherCopy(const QString &path);
    bool isThere() const { return m_presentation; }

    /// number 0: the first slide. LinkedPartMissing, or E_FAIL without an answer.
    HRESULT pictureOf(int number, QImage *picture);
    bool show(int number);

private:
    bool connectTo(const QString &socket, const QString &path);
    /// Numbers stand for objects; 0 is none.
    int slide(int number);
    QJsonValue read(int object, const char *member);
    QJsonValue call(int object, const char *member, const QJsonArray &arguments);
    QJsonValue ask(const QJsonObject &request);

    QLocalSocket m_socket;
    QDeadlineTimer m_end;
    int m_presentation = 0;
};
