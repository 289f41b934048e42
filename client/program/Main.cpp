#include "client/ClientMain.h"

int main(int count, char **arguments) { return kivo::client::RunClient({arguments + 1, arguments + count}); }
