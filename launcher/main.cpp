#include <cstdio>
#include <dlfcn.h>

/// The program keeps its names to itself. Themes, dialogs and input methods of the desktop come later, and some have classes
/// that are called like ours: they would get those.
static void *program()
{
    static void *const library = dlopen("$ORIGIN/../lib/libvynmain.so", RTLD_LAZY | RTLD_LOCAL);
    return library;
}

/// The toolkit looks here first. Ours doesn't wait for servers that are silent.
extern "C" __attribute__((visibility("default"))) long pathconf(const char *path, int what) noexcept
{
    static const auto ours = reinterpret_cast<long (*)(const char *, int)>(dlsym(program(), "pathconf"));
    return ours(path, what);
}

int main(int argc, char **argv)
{
    const auto run = program() ? reinterpret_cast<int (*)(int, char **)>(dlsym(program(), "runVyn")) : nullptr;
    if (run)
        return run(argc, argv);
    std::fprintf(stderr, "The program can't start: %s\n", dlerror());
    return 1;
}
