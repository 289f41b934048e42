#pragma once

namespace XmlRpc {

// One log for all servers and clients. Any thread calls these, and so the handlers; a handler is borrowed.

class XmlRpcLogHandler {
public:
    virtual void log(int level, const char *text) = 0;

protected:
    ~XmlRpcLogHandler() = default;
};

class XmlRpcErrorHandler {
public:
    virtual void error(const char *text) = 0;

protected:
    ~XmlRpcErrorHandler() = default;
};

// Levels go from 1 to 5; none is logged at first. Texts are cut at 1023 characters.
int getVerbosity();
void setVerbosity(int level);
[[gnu::format(printf, 2, 3)]] void Log(int level, const char *format, ...);
[[gnu::format(printf, 1, 2)]] void Error(const char *format, ...);

// At first they write lines to the standard output and the standard error.
XmlRpcLogHandler &getLogHandler();
void setLogHandler(XmlRpcLogHandler &handler);
XmlRpcErrorHandler &getErrorHandler();
void setErrorHandler(XmlRpcErrorHandler &handler);

} // namespace XmlRpc
