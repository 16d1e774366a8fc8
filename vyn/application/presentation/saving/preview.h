#pragma once

class KPresentation;

/// File managers show a small picture of the first slide, when the document has one.
void updatePreview(KPresentation *document);
