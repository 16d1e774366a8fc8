#pragma once
#include <QString>

enum class ChineseScript { Simplified, Traditional };

/// Other letters stay as they are. inContext: where several letters became one, the word decides; else each letter alone.
QString toChineseScript(const QString &text, ChineseScript script, bool inContext);
