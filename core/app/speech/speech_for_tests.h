#pragma once
// What a blind user hears, as a list of words.
#include "core/app/application/application.h"
#include "core/app/speech/speech.h"

#include <QStringList>

#include <private/qguiapplication_p.h>
#include <qpa/qplatformaccessibility.h>
#include <qpa/qplatformintegration.h>

/// Listens as long as it lives.
class Heard {
public:
    Heard()
    {
        words().clear();
        listen(s_isFirst);
    }
    ~Heard() { listen(false); }
    Heard(const Heard &) = delete;

    /// Since the last call: who got the keys ("name; detail"), typed letters as "+a", removed ones as "-a", the line with the caret
    /// in angle brackets, messages. With "|" between them.
    QString take()
    {
        QCoreApplication::processEvents();
        KxApplication::ForceIdle();
        return std::exchange(words(), {}).join(QLatin1Char('|'));
    }

private:
    static void listen(bool on) { QGuiApplicationPrivate::platformIntegration()->accessibility()->setActive(on); }
    static QStringList &words()
    {
        static QStringList all;
        return all;
    }
    static void hear(QAccessibleEvent *event)
    {
        QAccessibleInterface *object = event->accessibleInterface();
        QAccessibleTextInterface *text = object->textInterface();
        const auto line = [text] {
            int start = 0, end = 0;
            return QStringLiteral("<%1>").arg(text->textAtOffset(text->cursorPosition(), QAccessible::LineBoundary, &start, &end));
        };
        switch (event->type()) {
        case QAccessible::Focus: {
            QStringList all { object->text(QAccessible::Name), object->text(QAccessible::Description), text && !event->object() ? line() : QString() };
            all.removeAll(QString());
            words().append(all.join(QLatin1String("; ")));
            break;
        }
        case QAccessible::TextUpdated: {
            if (event->object())
                break; // of the toolkit
            const auto *change = static_cast<QAccessibleTextUpdateEvent *>(event);
            for (const QString &each : { change->textRemoved().isEmpty() ? QString() : QLatin1Char('-') + change->textRemoved(),
                     change->textInserted().isEmpty() ? QString() : QLatin1Char('+') + change->textInserted() }) {
                if (!each.isEmpty())
                    words().append(each);
            }
            break;
        }
        case QAccessible::TextCaretMoved:
            if (!event->object())
                words().append(line());
            break;
        case QAccessible::ObjectShow:
            if (object->role() == QAccessible::Notification)
                words().append(object->text(QAccessible::Name));
            break;
        default: break;
        }
    }

    /// Before the program has its own, which hands on what readers are to hear.
    inline static const bool s_isFirst = (QAccessible::installUpdateHandler(hear), true);
};
