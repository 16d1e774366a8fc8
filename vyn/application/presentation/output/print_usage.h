#pragma once
// What people use of printing, for the operation log (see ZDcInfoC): choices and counts.

class KVPresentation;

void reportPrintSettings(KVPresentation *presentation);
/// A control of the print preview, and what was chosen there.
void reportPreviewClick(const char *control, const char *choice = nullptr);
