#pragma once
class KContentWriter;
class KVynExportEnv;
struct ISlideBase;

/// What moves on the page, as markup, with the sounds that it names.
void writeSlideTiming(KVynExportEnv &env, KContentWriter &out, ISlideBase *page);
