#pragma once
// Questions about interaction that concern more than one control.
#include "core/base/unknown.h"

struct IKView;

/// A tool of the view is at work: a drag, a drawing tool, a crop. Commands that would disturb it wait.
bool hasLocalOrCaptureUilState(IKView *view);
/// A touch has ended, and the release of the mouse that the system makes of it is still to come.
bool isTouchEndNoMouseReleased(IKView *view);

/// Lives as long as the application. Programs build their own on it.
struct IKUilGlobal : IUnknown { };
Z_IID(IKUilGlobal, "E98DAC98-F9DD-4B7C-B7B7-829A0D2297AE")
