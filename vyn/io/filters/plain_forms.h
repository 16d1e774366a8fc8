#pragma once
#include <QByteArray>

/// Of a flat OpenDocument presentation: shapes with a form become outlines with a text box above, and groups are taken apart.
/// Office suites forget such shapes, together with their texts, when they write the Uniform Office Format. Empty: unreadable.
QByteArray withPlainForms(const QByteArray &document);

/// Of a slide as it is written here: without hidden charts and tables, for formats where everybody would see them.
QByteArray withoutHiddenFrames(const QByteArray &slide);

/// Of a slide: tables from right to left become ones from left to right that look the same. The suites know no others.
QByteArray withTurnedTables(const QByteArray &slide);
