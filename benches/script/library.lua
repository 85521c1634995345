local sum = 0
for i = 1, 5000000 do sum = sum + math.floor(i / 3) + math.max(i, 7) end
print(sum)
