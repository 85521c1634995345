local function counter(step)
    local count = 0
    return function()
        count = count + step
        return count
    end
end
local sum = 0
for i = 1, 900000 do
    local next = counter(i)
    for k = 1, 10 do sum = sum + next() end
end
print(sum)
