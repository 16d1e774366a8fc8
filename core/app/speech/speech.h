#pragma once
// What screen readers and braille displays get.
#include "core/app/speech/speaking.h"

#include <QWidget>

#include <memory>

namespace speech {

/// Null: the toolkit speaks for this one.
using Maker = std::unique_ptr<Speaking> (*)(QWidget *widget);
bool add(const QMetaObject &widgets, Maker maker);
/// How a class of widgets and all derived from it speak. The answer is for a constant, so that it happens as the program loads.
template <class Widget, class Spoken> bool add()
{
    return add(Widget::staticMetaObject, [](QWidget *widget) -> std::unique_ptr<Speaking> { return std::make_unique<Spoken>(static_cast<Widget *>(widget)); });
}
/// Once, after the application object was made.
void start();
/// Compares what has the keys with what was heard last, and tells the difference. After each idle pass; costs nothing while
/// nobody listens.
void refresh();
/// A button that shows nothing but a sign is called like its tip. Whenever that changes.
void nameByTip(QObject *object);
/// Lists don't know the label beside them, nor the fields that make up one the name of the whole. Before it shows.
void nameByTitle(QWidget *field);
/// Something happened elsewhere than where the keys are.
void say(const QString &message);
/// For keys that change what others see: heard unless anything else is until the window has settled.
void sayUnlessHeard(const QString &message);

}
