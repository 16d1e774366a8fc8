#pragma once
#include <QByteArray>

struct KEzuSlideTransition;

/// When the slide comes and goes, as attributes of the element. declaration: stands before the length, which needs a prefix.
QByteArray timesOf(const KEzuSlideTransition &transition, bool tellsLength, const QByteArray &declaration = {});

/// The transition as a file holds it, perhaps in several forms, with other times. Its effect stays with all details,
/// also when we don't know it. sound: markup that takes the place of the old one; null leaves that as it is.
/// Null when the markup can't tell the duration.
QByteArray withOtherTimes(const QByteArray &markup, const KEzuSlideTransition &transition, const QByteArray &sound);
