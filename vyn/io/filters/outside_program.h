#pragma once
// Programs of this machine that do what this one can't. Settings of the group "Support" hold their commands.
#include "core/base/types.h"

#include <QString>

#include <utility>
#include <vector>

struct IBreakIO;

/// What takes the place of a word in braces, such as "{file}".
using CommandGaps = std::vector<std::pair<QLatin1String, QString>>;

/// The setting names a program that is installed.
bool hasOutsideProgram(const QString &setting);
/// Goes on by itself; false when it couldn't begin.
bool startOutsideProgram(const QString &setting, const CommandGaps &gaps);
/// Waits for its end, three minutes at most. Any thread; cancelling ends it. printed: what it wrote to its output.
/// It works in a closed room with the files and folders of its gaps. "Support/ConverterNetwork=true" beside
/// "Support/ConverterCommand" leaves it the network.
/// E_NOTIMPL: the setting is empty, or its program isn't installed. E_FAIL: it ended without success.
HRESULT runOutsideProgram(const QString &setting, const CommandGaps &gaps, IBreakIO *work, QByteArray *printed = nullptr);
