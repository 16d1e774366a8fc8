#pragma once
#include "core/base/types.h"

class QString;

/// Counted, never changed text or bytes behind a property value. A value is the address of the first data byte;
/// 0 means "no text", which is something else than the empty text.
struct KSharedBlock {
    /// Copies the text with one reference for the caller; 0 for a null text.
    static ZVALUE fromString(const WCHAR *text);
    /// A null QString gives 0.
    static ZVALUE fromString(const QString &text);
    static ZVALUE fromBytes(const void *bytes, uint32_t size);

    static void ref(ZVALUE block);
    static void unref(ZVALUE block);

    /// The empty text of the process, without a reference for the caller.
    static ZVALUE emptyBlock();

    /// Never null.
    static const WCHAR *text(ZVALUE block);
    static QString toQString(ZVALUE block);
    /// In bytes; a text counts its terminating zero.
    static uint32_t size(ZVALUE block);
    static bool isEqual(ZVALUE a, ZVALUE b);
};
