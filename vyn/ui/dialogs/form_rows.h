#pragma once
// Pieces that forms of dialogs are put together from.
#include <QHBoxLayout>
#include <QLabel>

/// Whose key mark leads to the field.
inline QLabel *labelOf(QWidget *field, const QString &text)
{
    auto *label = new QLabel(text);
    label->setBuddy(field);
    return label;
}

/// Side by side; stretches: what is left over stays behind them.
inline QHBoxLayout *row(std::initializer_list<QWidget *> widgets, bool stretches = false)
{
    auto *layout = new QHBoxLayout;
    for (QWidget *widget : widgets)
        layout->addWidget(widget);
    if (stretches)
        layout->addStretch(1);
    return layout;
}
