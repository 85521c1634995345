local function make(a, b) return { a = a, b = b } end
local sum = 0
for i = 1, 3000000 do
    local made = make(i, 1)
    sum = sum + made.b
end
print(sum)
