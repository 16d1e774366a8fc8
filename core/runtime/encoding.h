#pragma once
#include "core/base/types.h"

#include <QByteArray>
#include <QString>

/// Code pages of text files.
enum CodePage : int { CodePageUtf8 = 65001, CodePageUtf16 = 1200, CodePageUtf16Big = 1201, CodePageUtf32 = 12000 };

/// The likely code page of the first bytes of a text. A byte order mark or clean UTF-8 decides at once.
int _XGuessEncoding(const void *bytes, int count, int = 0x10000);
/// Subsets give way to the page that holds them, so that rare signs survive.
int _XCorrectGuessEncoding(int codePage);

/// Text by code page, without its byte order mark.
QString textFromCodePage(const QByteArray &bytes, int codePage);
/// By what the bytes look like.
QString textFromUnknownPage(const QByteArray &bytes);
/// Of a web page, which may name its encoding itself; few do. charset: what was said about it elsewhere.
QString textOfWebPage(const QByteArray &html, const QByteArray &charset = {});
