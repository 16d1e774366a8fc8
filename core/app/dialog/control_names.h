#pragma once
#include <QObject>

#include <initializer_list>
#include <utility>

/// Names by which tests and automation find the controls of a dialog.
inline void nameControls(std::initializer_list<std::pair<const char *, QObject *>> controls)
{
    for (const auto &[name, control] : controls)
        control->setObjectName(QLatin1String(name));
}
