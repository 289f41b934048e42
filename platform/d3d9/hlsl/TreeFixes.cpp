#include "platform/d3d9/hlsl/TreeFixes.h"

#include <glslang/MachineIndependent/localintermediate.h>

#include <algorithm>
#include <vector>

namespace platform::d3d9 {
namespace {

using namespace glslang;

// Changes nodes in place, each before its operands. New nodes are allocated in the shader's own memory.
class TreeFixer : public TIntermTraverser {
public:
    TreeFixer(TIntermediate &tree, std::string_view text) : tree_(tree) {
        for (size_t end = 0; end != text.npos; text.remove_prefix(std::min(end, text.size() - 1) + 1)) {
            end = text.find('\n');
            lines_.push_back(text.substr(0, end));
            if (text.empty()) break;
        }
    }

    bool visitBinary(TVisit, TIntermBinary *node) override {
        const TOperator op = node->getOp();
        if (IsElementwiseProduct(*node))
            RewriteAsMatrix(*node);
        else if (op == EOpMatrixTimesMatrixAssign)
            RewriteAsAssignment(*node);
        else if (op == EOpMatrixSwizzle)
            RewriteAsVector(*node);
        else if (op == EOpMod || op == EOpModAssign)
            RewriteAsRemainder(*node);
        return true;
    }

private:
    // glslang makes the same node for `mul`. Only the source position differs: for the operator, it is that of the `*`.
    bool IsElementwiseProduct(const TIntermBinary &node) const {
        const TSourceLoc &location = node.getLoc();
        if (node.getOp() != EOpMatrixTimesMatrix || size_t(location.line) > lines_.size()) return false;
        const std::string_view line = lines_[size_t(location.line) - 1];
        return location.column > 0 && size_t(location.column) <= line.size() &&
               line[size_t(location.column) - 1] == '*';
    }

    // Returns a row of a matrix, or an element of a row.
    TIntermTyped *Take(TIntermTyped *whole, int index) {
        if (TIntermBinary *node = whole->getAsBinaryNode(); node && IsElementwiseProduct(*node))
            return GetProductElement(*node, index);
        const TSourceLoc &location = whole->getLoc();
        TIntermTyped *part = tree_.addIndex(EOpIndexDirect, whole, tree_.addConstantUnion(index, location), location);
        part->setType(TType(whole->getType(), 0));
        return part;
    }
    TIntermTyped *GetProductElement(const TIntermBinary &product, int index) {
        return tree_.addBinaryMath(EOpMul, Take(product.getLeft(), index), Take(product.getRight(), index),
                                   product.getLoc());
    }

    TIntermTyped *Join(const TVector<TIntermNode *> &parts, const TIntermTyped &like) const {
        TType type;
        type.shallowCopy(like.getType());
        type.getQualifier().makeTemporary();
        auto *whole = new TIntermAggregate(tree_.mapTypeToConstructorOp(type));
        whole->getSequence().assign(parts.begin(), parts.end());
        whole->setType(type);
        whole->setLoc(like.getLoc());
        return whole;
    }
    TIntermTyped *MultiplyElements(const TIntermBinary &node) {
        TVector<TIntermNode *> rows;
        for (int row = 0; row < node.getType().getMatrixCols(); ++row) rows.push_back(GetProductElement(node, row));
        return Join(rows, node);
    }

    // A node cannot change its class. So these two turn it into an operation that returns its left operand unchanged.
    void RewriteAsMatrix(TIntermBinary &node) {
        node.setLeft(MultiplyElements(node));
        node.setRight(tree_.addConstantUnion(1, EbtFloat, node.getLoc()));
        node.setOp(EOpMatrixTimesScalar);
    }
    void RewriteAsVector(TIntermBinary &node) {
        const TIntermSequence &places = node.getRight()->getAsAggregate()->getSequence(); // row and column in turn
        const auto number = [&](size_t index) {
            return places[index]->getAsConstantUnion()->getConstArray()[0].getIConst();
        };
        TVector<TIntermNode *> elements;
        TSwizzleSelectors<TVectorSelector> inOrder;
        for (size_t index = 0; index + 1 < places.size(); index += 2) {
            elements.push_back(Take(Take(node.getLeft(), number(index)), number(index + 1)));
            inOrder.push_back(int(index / 2));
        }
        node.setLeft(Join(elements, node));
        node.setRight(tree_.addSwizzle(inOrder, node.getLoc()));
        node.setOp(EOpVectorSwizzle);
    }

    void RewriteAsAssignment(TIntermBinary &node) {
        node.setRight(MultiplyElements(node));
        node.setOp(EOpAssign);
    }

    void RewriteAsRemainder(TIntermBinary &node) {
        const TSourceLoc &location = node.getLoc();
        TIntermTyped *quotient = tree_.addBinaryMath(EOpDiv, node.getLeft(), node.getRight(), location);
        TIntermTyped *whole = quotient; // already whole for integers
        if (node.getBasicType() == EbtFloat)
            whole = tree_.addBuiltInFunctionCall(location, EOpTrunc, true, quotient, quotient->getType());
        node.setRight(tree_.addBinaryMath(EOpMul, node.getRight(), whole, location));
        node.setOp(node.getOp() == EOpMod ? EOpSub : EOpSubAssign);
    }

    TIntermediate &tree_;
    std::vector<std::string_view> lines_;
};

} // namespace

void FixTree(TIntermediate &tree, std::string_view text) {
    TreeFixer fixer(tree, text);
    if (tree.getTreeRoot()) tree.getTreeRoot()->traverse(&fixer);
}

Defaults ReadDefaults(const TIntermediate &tree, std::string_view prefix) {
    Defaults defaults;
    if (!tree.getTreeRoot()) return defaults;
    for (TIntermNode *object : tree.findLinkerObjects()->getSequence()) {
        const TIntermSymbol *symbol = object->getAsSymbolNode();
        if (!symbol || !std::string_view(symbol->getName()).starts_with(prefix)) continue;
        const TConstUnionArray &numbers = symbol->getConstArray();
        std::vector<double> &values = defaults[symbol->getName().c_str() + prefix.size()];
        for (int index = 0; index < numbers.size(); ++index) {
            const TConstUnion &number = numbers[index];
            const TBasicType type = number.getType();
            values.push_back(type == EbtBool   ? number.getBConst()
                             : type == EbtInt  ? number.getIConst()
                             : type == EbtUint ? number.getUConst()
                                               : number.getDConst());
        }
    }
    return defaults;
}

} // namespace platform::d3d9
