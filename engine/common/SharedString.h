#pragma once

#include <atomic>
#include <cstdarg>
#include <cstdint>
#include <string_view>

namespace kivo::common {

// An immutable text that is cheap to copy, for resource names, keys, and messages. SharedString objects on different
// threads can share the same text. But do not assign to a SharedString while another thread reads it.
class SharedString {
public:
    // The text and its reference count. The creator owns the first reference.
    class StringData {
    public:
        StringData() = default;
        explicit StringData(std::string_view text);
        // If the result is longer than kMaxFormatted, the text is empty.
        StringData(const char *format, va_list arguments);
        virtual ~StringData();
        StringData(const StringData &) = delete;
        StringData &operator=(const StringData &) = delete;

        void AddRef() { references_.fetch_add(1, std::memory_order_relaxed); }
        void Release() {
            if (references_.fetch_sub(1, std::memory_order_acq_rel) == 1) delete this;
        }

        const char *Text() const { return text_; }
        int32_t Length() const { return length_; }
        int32_t References() const { return references_.load(std::memory_order_relaxed); }

    private:
        void Copy(std::string_view text);

        static constexpr char kEmpty[1] = "";

        const char *text_ = kEmpty; // owned by this object if length_ is above 0
        int32_t length_ = 0;
        std::atomic<int32_t> references_{1};
    };

    static constexpr int32_t kMaxFormatted = 1024; // characters

    SharedString() : data_(new StringData) {}
    SharedString(const char *text) : data_(new StringData(std::string_view(text))) {}
    explicit SharedString(std::string_view text) : data_(new StringData(text)) {}
    SharedString(const SharedString &other) : data_(other.data_) { data_->AddRef(); }
    virtual ~SharedString() { data_->Release(); }
    SharedString &operator=(const SharedString &other) {
        if (data_ != other.data_) {
            other.data_->AddRef();
            Hold(other.data_);
        }
        return *this;
    }

    // Like printf. The arguments may include this string's own text. If the result is longer than kMaxFormatted, the
    // text is empty.
    void Format(const char *format, ...) __attribute__((format(printf, 2, 3)));

    const char *c_str() const { return data_->Text(); }
    int32_t Length() const { return data_->Length(); }
    bool Empty() const { return Length() == 0; }
    std::string_view View() const { return {c_str(), size_t(Length())}; }
    const StringData *Data() const { return data_; }

    friend bool operator==(const SharedString &a, const SharedString &b) {
        return a.data_ == b.data_ || a.View() == b.View();
    }

private:
    void Hold(StringData *data) {
        data_->Release();
        data_ = data;
    }

    StringData *data_;
};

} // namespace kivo::common
