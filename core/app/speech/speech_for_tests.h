#pragma once
// What a blind user hears, as a list of words.
#include "core/app/application/application.h"
#include "core/app/speech/speech.h"
#include "core/app/speech/spoken_widget.h"

#include <QStringList>
#include <QTimer>

#include <array>
#include <memory>
#include <vector>

#include <private/qguiapplication_p.h>
#include <qpa/qplatformaccessibility.h>
#include <qpa/qplatformintegration.h>

/// Listens as long as it lives.
class Heard {
public:
    Heard()
    {
        words().clear();
        QAccessible::installFactory(takePlace); // asked before the program's
        listen(s_isFirst);
    }
    ~Heard() { listen(false); }
    Heard(const Heard &) = delete;

    /// Since the last call: who got the keys ("name; detail"), typed letters as "+a", removed ones as "-a", the line with the caret
    /// in angle brackets, messages. With "|" between them. What folds says "open" or "closed".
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
    /// Readers ask for more than they say, and some time after they were told: what they know may have gone.
    static void askLater(QAccessible::Id id)
    {
        static std::array<QAccessible::Id, 32> known {};
        static size_t next = 0;
        known[next++ % known.size()] = id;
        if (next % 8 != 1)
            return;
        QTimer::singleShot(0, qApp, [] {
            for (const QAccessible::Id each : known)
                ask(QAccessible::accessibleInterface(each));
        });
    }
    static void ask(QAccessibleInterface *object)
    {
        for (int i = 0; object && object->isValid() && i < 50; ++i) {
            for (const QAccessible::Text kind : { QAccessible::Name, QAccessible::Description, QAccessible::Value })
                object->text(kind);
            object->role();
            object->state();
            object->rect();
            object->relations();
            for (const int child : { 0, object->childCount() - 1 }) {
                if (QAccessibleInterface *below = object->tableInterface() ? nullptr : object->child(child); below && below->isValid())
                    object->indexOfChild(below), below->text(QAccessible::Name), below->state();
            }
            if (QAccessibleTextInterface *text = object->textInterface(); text && text->characterCount()) {
                int start = 0, end = 0;
                text->textAtOffset(text->cursorPosition(), QAccessible::LineBoundary, &start, &end);
                text->attributes(0, &start, &end);
                text->characterRect(text->cursorPosition());
            }
            object = object->parent();
        }
    }
    /// The next object gets the place in memory of the one that has just gone, unless something else is there: whoever goes on
    /// using that one would never be found out.
    static QAccessibleInterface *takePlace(const QString &, QObject *)
    {
        static std::array<std::unique_ptr<std::vector<char>>, 64> taken;
        static size_t next = 0;
        taken[next++ % taken.size()] = std::make_unique<std::vector<char>>(sizeof(SpokenWidget), char(0xa5));
        return nullptr;
    }
    static void hear(QAccessibleEvent *event)
    {
        QAccessibleInterface *object = event->accessibleInterface();
        if (!object)
            return;
        QAccessibleTextInterface *text = object->textInterface();
        askLater(QAccessible::uniqueId(object));
        if (words().size() > 1000) // nobody takes them
            words().clear();
        const auto line = [text] {
            int start = 0, end = 0;
            return QStringLiteral("<%1>").arg(text->textAtOffset(text->cursorPosition(), QAccessible::LineBoundary, &start, &end));
        };
        switch (event->type()) {
        case QAccessible::Focus: {
            const char *fold = object->state().expanded ? " open" : object->state().collapsed ? " closed" : "";
            QStringList all { object->text(QAccessible::Name) + QLatin1String(fold), object->text(QAccessible::Description), text && !event->object() ? line() : QString() };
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
        case QAccessible::TextRemoved: words().append(QLatin1Char('-') + static_cast<QAccessibleTextRemoveEvent *>(event)->textRemoved()); break;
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
