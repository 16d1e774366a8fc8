#pragma once

struct IPresentation;

/// Some slide has an object of the Flash player, which nothing here plays.
bool hasFlashObjects(IPresentation *presentation);
