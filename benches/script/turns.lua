local function adder(list)
    local total = 0
    return function(index)
        total = total + list[index + 1]
        return total
    end
end
local add = adder({3, 1, 4, 1, 5, 9, 2})
local n, last = 7, 0
for i = 1, 10000000 do last = add(i % n) end
print(last)
