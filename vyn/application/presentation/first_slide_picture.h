#pragma once

class KVPresentation;

/// Lists of files show it. Does nothing for what nobody saw, what isn't saved, and files with a password.
void keepFirstSlidePicture(KVPresentation *presentation);
