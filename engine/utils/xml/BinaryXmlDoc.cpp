/*
 * Implements handles to the nodes of a binary XML document. Loading takes a decoder from the
 * thread's pool, and handles to other nodes share that decoder, so a node pointer stays usable as
 * long as its handle holds the decoder. Lookups go through Find, which also marks the nodes it
 * passes as known. CollectDiagnostics later walks the tree and hands these marks to a
 * DiagnosticList. Clearing a handle offers the decoder to the pool again.
 */
#include "engine/utils/xml/BinaryXmlDoc.h"

#include "engine/common/log/LogPrint.h"
#include "engine/common/memory/ObjectPool.h"
#include "engine/utils/xml/DiagnosticList.h"
#include "engine/utils/xml/XmlDoc.h"
#include "engine/utils/xml/XmlPath.h"

namespace kivo::utils {

namespace {

using bxml::BXmlDecoder;

// Never destroyed, because documents in static objects may live longer.
common::ObjectPool<BinaryXmlDoc> &Handles() {
    static auto &handles = *new common::ObjectPool<BinaryXmlDoc>;
    return handles;
}

// Many documents are opened and closed, so each thread keeps a few unused decoders with their memory.
class DecoderPool {
public:
    static std::shared_ptr<BXmlDecoder> Take() {
        // t_ended is tested first, because the vector in t_spares no longer exists once it is set.
        if (t_ended || t_spares.decoders_.empty()) return std::make_shared<BXmlDecoder>();
        std::shared_ptr<BXmlDecoder> decoder = std::move(t_spares.decoders_.back());
        t_spares.decoders_.pop_back();
        return decoder;
    }
    // Keeps the decoder if nothing else uses it.
    static void Return(std::shared_ptr<BXmlDecoder> decoder) {
        // The parameter is passed by value and Clear moves its own pointer into it, so a count of
        // 1 means that no other handle uses the document.
        if (decoder.use_count() != 1 || t_ended || t_spares.decoders_.size() == kMaxCount) return;
        if (decoder->GetMemorySize() > kMaxSize) return;
        decoder->Reset();
        t_spares.decoders_.push_back(std::move(decoder));
    }

    ~DecoderPool() { t_ended = true; }

private:
    static constexpr size_t kMaxCount = 4, kMaxSize = 1 << 20; // at most 4 MB per thread

    static thread_local DecoderPool t_spares;
    // Set when t_spares is destroyed, because static objects may release documents after that.
    static constinit thread_local bool t_ended;

    std::vector<std::shared_ptr<BXmlDecoder>> decoders_;
};

thread_local DecoderPool DecoderPool::t_spares;
constinit thread_local bool DecoderPool::t_ended = false;

// Goes depth first: the element's value, its attributes, then its children, so messages appear in
// that order. It descends only where EnterChild returns true, so an unknown or skipped child adds
// nothing from its content. The element that the walk starts from is not checked for an unknown
// name.
void Collect(const BXmlDecoder &decoder, const BXmlDecoder::Node &element, DiagnosticList &out) {
    const std::string_view name = decoder.GetName(element);
    out.AddValue(name, element.marks, XmlValue(decoder.GetValue(element)));
    for (const BXmlDecoder::Attribute &attribute : decoder.GetAttributes(element))
        out.AddAttribute(name, decoder.GetName(attribute), attribute.marks, XmlValue(decoder.GetValue(attribute)));
    for (uint32_t i = 0; const BXmlDecoder::Node *child = decoder.GetChildNode(element, i); ++i) {
        // A child that has only a value of its own also counts as empty here.
        const bool isEmpty = child->attributeCount + child->childCount == 0;
        if (out.EnterChild(decoder.GetName(*child), child->marks, isEmpty)) Collect(decoder, *child, out);
    }
}

} // namespace

IXmlDoc *BinaryXmlDoc::Make() { return Handles().Alloc(); }
void BinaryXmlDoc::Release() { Handles().Free(this); }

bool BinaryXmlDoc::LoadFromMemory(std::string_view bytes, std::string_view path) {
    // Clearing first lets the old decoder go back to the pool, where the next line can take it
    // again. If other handles still use it, they keep the old document.
    Clear();
    decoder_ = DecoderPool::Take();
    if (!decoder_->LoadFromBuffer(bytes)) {
        common::LogError("Binary xml is damaged%s%.*s", path.empty() ? "" : " in ", int(path.size()), path.data());
        Clear();
        return false;
    }
    node_ = decoder_->GetNode(0);
    return true;
}

bool BinaryXmlDoc::SaveFile(const std::string &path) const { return decoder_ && decoder_->SaveToFile(path); }

void BinaryXmlDoc::Clear() {
    if (decoder_) DecoderPool::Return(std::move(decoder_));
    // The node belongs to the decoder that was just given up, so the pointer must not outlive it.
    node_ = nullptr;
}

// Finds the element for a location and marks the elements along the path as known, even if a later
// name is missing. A child selected by index gets no mark here; the callers decide which one it
// deserves.
const BinaryXmlDoc::Node *BinaryXmlDoc::Find(const XmlLocation &location) const {
    const Node *node =
        FollowXmlPath<const Node *>(node_, location.path, nullptr, [this](const Node *parent, std::string_view name) {
            BXmlDecoder::AddMarks(*parent, kKnown);
            const Node *child = decoder_->FindChildNode(*parent, name);
            if (child) BXmlDecoder::AddMarks(*child, kKnown);
            return child;
        });
    if (!node || location.child == XmlLocation::kElement) return node;
    BXmlDecoder::AddMarks(*node, kKnown);
    // Any negative index other than kElement gives null. Without this test, -1 would become a huge
    // unsigned index.
    return location.child < 0 ? nullptr : decoder_->GetChildNode(*node, uint64_t(location.child));
}

XmlDoc BinaryXmlDoc::MakeHandle(const Node *node) const {
    if (!node) return {};
    // Only kReached, because a child found by index is not yet known: EnterChild reports it if it
    // has content and nobody asks for anything inside.
    BXmlDecoder::AddMarks(*node, kReached);
    return XmlDoc(Handles().Alloc(decoder_, node));
}

XmlDoc BinaryXmlDoc::GetChild(std::string_view path, int index) const { return MakeHandle(Find({path, index})); }

XmlDoc BinaryXmlDoc::FindChild(std::string_view path) const { return MakeHandle(Find({path})); }

int BinaryXmlDoc::GetChildCount(std::string_view path) const {
    const Node *node = Find({path});
    if (!node) return 0;
    BXmlDecoder::AddMarks(*node, kKnown);
    return int(node->childCount);
}

XmlValue BinaryXmlDoc::FindValue(const XmlLocation &location) const {
    const Node *node = Find(location);
    if (!node) return {};
    // Needed for a child selected by index, which Find leaves unmarked.
    BXmlDecoder::AddMarks(*node, kKnown);
    return XmlValue(location.name ? decoder_->FindAttribute(*node, *location.name, kKnown) : decoder_->GetValue(*node));
}

void BinaryXmlDoc::Mark(const XmlLocation &location, uint32_t marks) const {
    const Node *node = Find(location);
    if (!node) return;
    if (location.name)
        decoder_->FindAttribute(*node, *location.name, marks);
    else
        BXmlDecoder::AddMarks(*node, marks);
}

void BinaryXmlDoc::CollectDiagnostics(DiagnosticList &out) const {
    if (node_) Collect(*decoder_, *node_, out);
}

std::string_view BinaryXmlDoc::FindName(const XmlLocation &location) const {
    const Node *node = Find(location);
    // The default view has a null data pointer, by which GetChildName recognizes a missing
    // element.
    return node ? decoder_->GetName(*node) : std::string_view();
}

} // namespace kivo::utils
