#pragma once

class KVPresentation;
struct IKDocument;
struct zavQueryCloseNotify;

/// Asks what to do with unsaved changes, and saves when the user wants it. False: the document stays open.
bool mayCloseDocument(IKDocument *document, const zavQueryCloseNotify &query);
/// Asks for a file and moves the document there. False when the user changed his mind or nothing could be written.
bool saveUnderNewName(KVPresentation *presentation);
