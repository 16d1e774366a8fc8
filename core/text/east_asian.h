#pragma once
// What only Chinese, Japanese and Korean texts have.
#include <QString>

enum class ChineseScript { Simplified, Traditional };

/// Other letters stay as they are. inContext: where several letters became one, the word decides; else each letter alone.
QString toChineseScript(const QString &text, ChineseScript script, bool inContext);

/// Letters of full and half width become the usual ones. Each stays where it is.
QString withUsualWidths(QString text);
