#pragma once

/// The layer's dialogs open by number. Once, by registerParts().
void registerLayerDialogs();
