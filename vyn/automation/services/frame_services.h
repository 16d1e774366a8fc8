#pragma once
struct IKCoreObject;

/// What other programs ask of the windows.
IKCoreObject *createFrameServices(IKCoreObject *parent);
