extern int xmain(int argc, char **argv, void *host);

int main(int argc, char **argv)
{
    return xmain(argc, argv, nullptr);
}
