#pragma once

struct IKDocument;
struct zavQueryCloseNotify;

/// Asks what to do with unsaved changes, and saves when the user wants it. False: the document stays open.
bool mayCloseDocument(IKDocument *document, const zavQueryCloseNotify &query);
