local function build(depth)
    if depth == 0 then return { left = nil, right = nil } end
    return { left = build(depth - 1), right = build(depth - 1) }
end
local function count(tree)
    if tree.left == nil then return 1 end
    return 1 + count(tree.left) + count(tree.right)
end
local total = 0
for i = 1, 20 do total = total + count(build(15)) end
print(total)
