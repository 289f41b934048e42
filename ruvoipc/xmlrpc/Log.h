#pragma once

namespace XmlRpc {

// The log for all servers and clients. The functions and the handlers can be called on any thread. Handlers must exist
// until they are replaced.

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

// Levels are 1 to 5. By default, nothing is logged. Texts are truncated to 1023 characters.
int getVerbosity();
void setVerbosity(int level);
[[gnu::format(printf, 2, 3)]] void Log(int level, const char *format, ...);
[[gnu::format(printf, 1, 2)]] void Error(const char *format, ...);

// By default, these write to standard output and standard error.
XmlRpcLogHandler &getLogHandler();
void setLogHandler(XmlRpcLogHandler &handler);
XmlRpcErrorHandler &getErrorHandler();
void setErrorHandler(XmlRpcErrorHandler &handler);

} // namespace XmlRpc
