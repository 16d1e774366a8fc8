#pragma once
#include <memory>

class QEvent;
class QWidget;

/// Fields for numbers know the digits of one script, and people type those of theirs. What such a field gets instead of an event
/// that brings others; null: the event itself.
std::unique_ptr<QEvent> eventWithUsualDigits(const QWidget *field, const QEvent &event);
