#pragma once

void registerScriptObjects();
void registerShapeObjects();
void registerSlideImport();
void registerSlideClipboard();
void registerInkHelper();
void keepCallJournal();
void registerDocumentFaces();

/// The running program's objects show scripts their members. Once, by registerParts().
inline void registerAutomation()
{
    registerScriptObjects();
    registerShapeObjects();
    registerSlideImport();
    registerSlideClipboard();
    registerInkHelper();
    keepCallJournal();
    registerDocumentFaces();
}
