#pragma once

#include <QString>

class KVPresentation;
struct IKDocument;
struct zavQueryCloseNotify;

/// Asks what to do with unsaved changes, and saves when the user wants it. False: the document stays open.
bool mayCloseDocument(IKDocument *document, const zavQueryCloseNotify &query);
/// " (May)" while another open file has the same name, so that people see which one they have before them; else empty.
QString folderOfNamesake(KVPresentation *presentation);
